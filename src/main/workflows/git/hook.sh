#!/bin/sh
# Part of Quillmoor. Safe to delete: git then runs the repository's own hooks again.
# Its variables have names of their own: the repository's hooks see whatever was exported.
qm_name=${0##*/}

# The repository that called. The hooks of the agent's own folder were looked up when it was launched; where they are the
# repository's, they are those of its other folders, too. Its settings may name others since, as those do that a project's
# packages install: git is asked unless they are older than the folder.
qm_repo=${GIT_DIR:-.git}
case $qm_repo in /*) ;; *) qm_repo=$PWD/$qm_repo ;; esac
qm_own=$QM_ORIG_HOOKS
{ [ "$qm_repo" = "$QM_GIT_DIR" ] || [ "${qm_repo%/worktrees/*}/hooks" = "$qm_own" ]; } &&
  [ -f "$QM_GIT_DIR/commondir" ] && ! [ "${qm_repo%/worktrees/*}/config" -nt "$QM_GIT_DIR/commondir" ] ||
  qm_own=$(GIT_CONFIG_COUNT=0 git rev-parse --git-path hooks 2>/dev/null)
qm_own=$qm_own/$qm_name
[ "$qm_own" != "/$qm_name" ] && [ "$qm_own" != "$0" ] && [ -f "$qm_own" ] && [ -x "$qm_own" ] || qm_own=

# Leaves in $qm_input what git says. The shell reads the first lines itself, since each program that it starts holds git up:
# mostly there is one, and a rebase calls ten times for each commit. There can be thousands. Something in
# $qm_moved says that another branch may move than the agent's own.
listen() {
  qm_lines=
  while IFS= read -r qm_line; do
    qm_rest=
    qm_lines=$qm_lines.
    case $qm_lines in .....) qm_rest=$(cat) qm_moved=$qm_moved$qm_rest ;; esac
    case $qm_line in
      *" refs/heads/$QM_BRANCH") ;;
      *' refs/heads/'* | *' refs/remotes/'*) qm_moved=1 ;;
    esac
    qm_input="$qm_input$qm_line
${qm_rest:+$qm_rest
}"
  done
}

# Leaves in $qm_text what stands between the quotes of a JSON string.
json() {
  case $1 in
    *[\\\"]*) qm_text=$(printf %s "$1" | sed 's/[\\"]/\\&/g') ;;
    *) qm_text=$1 ;;
  esac
}

# The branches in what git says: with "push" their remote names and local commits.
branches() {
  printf %s "$qm_input" | awk -v wanted="$1" -v push="$2" '
    function list(name, items, i) {
      printf ",\"%s\":[", name
      for (i = 1; i <= n; i++) printf "%s\"%s\"", (i > 1 ? "," : ""), items[i]
      printf "]"
    }
    NF > 2 {
      ref = push ? $(NF - 1) : $3
      if (ref !~ wanted) next
      gsub(/["\\]/, "", ref)
      refs[++n] = ref
      olds[n] = push ? $NF : $1
      news[n] = push ? $(NF - 2) : $2
    }
    END { list("refs", refs); list("olds", olds); list("news", news) }'
}

# How a merge that begins would move the checked-out branch, in git's own form; nothing when it is no merge.
merging() {
  qm_merged=$(env | LC_ALL=C sed -n 's/^GITHEAD_\([0-9a-f]*\)=.*/\1/p')
  [ -n "$qm_merged" ] && qm_branch=$(git symbolic-ref -q HEAD) || return
  qm_from=${qm_input% *}
  for qm_to in $qm_merged; do echo "${qm_from#* } $qm_to $qm_branch"; done
}

# Leaves in $qm_moves what there is to ask about where no branch moves. In the agent's own folder a rebase needs nothing: it ends
# on the branch.
moving() {
  qm_rebased=
  [ -f "$qm_repo/rebase-merge/head-name" ] && read -r qm_rebased <"$qm_repo/rebase-merge/head-name"
  case $qm_repo-$qm_rebased in "$QM_GIT_DIR-refs/"*) return ;; esac
  read -r qm_branch <"$qm_repo/HEAD" || return
  case $qm_branch in
    # A rebase leaves the branch first, and moves it at its end: held only there, the folder would stay in the midst of it.
    'ref: '*) [ "$qm_rebased" ] && qm_moves="${qm_input% *} ${qm_branch#ref: }" ;;
    # What is committed on no branch is work as well.
    *) qm_moves=$qm_input qm_wanted='^HEAD$' ;;
  esac
}

# Leaves in $qm_reason why the office holds git back. Without an answer, git goes on.
ask() {
  qm_reason=
  qm_host=${QM_MCP_URL#http://}
  qm_host=${qm_host%/mcp}
  case ${qm_host%:*} in 127.0.0.1 | localhost | '[::1]') ;; *) return ;; esac
  case ${qm_host##*:} in '' | *[!0-9]*) return ;; esac
  qm_token=$QM_AGENT_TOKEN
  case $qm_token in
    '') return ;;
    *[!A-Za-z0-9._~+/=-]*) qm_token=$(printf %s "$qm_token" | tr -cd 'A-Za-z0-9._~+/=-') ;;
  esac
  json "$PWD"
  qm_cwd=$qm_text
  json "$qm_repo"
  # No proxy is to see the token, but the program's sandbox lets nothing out except through its own: there this names only a
  # host "1" to be reached without.
  qm_answer=$(printf 'header = "Authorization: Bearer %s"\n' "$qm_token" |
    curl -q -s -g -m 5 --noproxy "${SANDBOX_RUNTIME:-*}" -K - -H 'Content-Type: application/json' --data-binary @/dev/fd/3 \
      "http://$qm_host/hook/$1" 3<<END 2>/dev/null
{"cwd":"$qm_cwd","repo":"$qm_text"$2}
END
  )
  case $qm_answer in *'"block":"'*)
    qm_reason=${qm_answer#*'"block":"'}
    qm_reason=${qm_reason%%'"'*}
  esac
}

hold() {
  [ -z "$qm_reason" ] && return
  printf 'Quillmoor: %s is held. %s\n' "$1" "$qm_reason" >&2
  exit 1
}

qm_input=
qm_moved=
case $qm_name in reference-transaction | pre-push) [ "$1$qm_own" = aborted ] || listen ;; esac
case $qm_name-$1 in
  pre-commit-*)
    json "${GIT_INDEX_FILE##*/}"
    ask git-commit ",\"index\":\"$qm_text\""
    hold 'this commit'
    ;;
  pre-push-*)
    # Work goes out by a tag, too. While nothing can be held, the hook of git's refs isn't there.
    case $qm_input in
      *' refs/heads/'*) qm_moved=1 ;;
      *' refs/'*) [ -f "${0%/*}/reference-transaction" ] && qm_moved=1 ;;
    esac
    if [ "$qm_moved" ]; then
      ask git-push "$(branches '^refs/' push)"
      hold 'this push'
    fi
    ;;
  reference-transaction-prepared)
    qm_moves=
    qm_wanted=^refs/heads/
    case $qm_input in
      *' refs/heads/'*) qm_moves=$qm_input ;;
      # Git moves the branch after it has written the merged files, and leaves them there when that is refused. Where it
      # stands it notes before.
      *' ORIG_HEAD'*) qm_moves=$(merging) ;;
      *' HEAD'*) moving ;;
    esac
    if [ -n "$qm_moves" ]; then
      ask git-ref "$(qm_input=$qm_moves && branches "$qm_wanted")"
      hold 'this change to a branch'
    fi
    ;;
  reference-transaction-committed)
    # Nothing lands on the agent's own branch.
    [ "$qm_moved" ] && ask git-landed "$(branches '^refs/(heads|remotes)/')"
    ;;
esac

[ "$qm_own" ] || exit 0
case $qm_name in
  reference-transaction | pre-push) printf %s "$qm_input" | "$qm_own" "$@" ;;
  *) exec "$qm_own" "$@" ;;
esac
