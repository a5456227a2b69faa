// Start-up files that read the person's own first and then make a shell mark its prompts and exit codes (OSC 133).
import { basename, join } from "node:path";
import { writeWhole } from "../base/files";

/** A program prints these before every prompt: how the last command ended, and that a prompt begins. */
const MARKS = String.raw`builtin printf '\033]133;D;%s\007\033]133;A\007' "$__qm_status"`;

/** Reads the person's file from their folder. They may name another folder in it; the next files are read from there. */
const ZSH_OWN = (file: string) =>
  `__qm_zd="$ZDOTDIR"; ZDOTDIR="\${QM_USER_ZDOTDIR:-$HOME}"; ` +
  `if [[ -r "$ZDOTDIR/${file}" ]]; then source "$ZDOTDIR/${file}"; fi`;
const ZSH_NEXT = `; export QM_USER_ZDOTDIR="\${ZDOTDIR-}"; ZDOTDIR="$__qm_zd"\n`;

// The system's own start-up file may have put the history into our folder.
const ZSHRC = `if [[ "\${HISTFILE-}" == "$ZDOTDIR/"* ]]; then HISTFILE="\${QM_USER_ZDOTDIR:-$HOME}/\${HISTFILE:t}"; fi
${ZSH_OWN(".zshrc")}
__qm_precmd() { __qm_status=$?; ${MARKS}; }
typeset -ga precmd_functions
precmd_functions=(__qm_precmd "\${precmd_functions[@]}")
if [[ "\${ZDOTDIR-}" == "$HOME" ]]; then unset ZDOTDIR; fi
unset __qm_zd QM_USER_ZDOTDIR
`;

const BASH = `if [ -r /etc/profile ]; then . /etc/profile; fi
for __qm_file in "$HOME/.bash_profile" "$HOME/.bash_login" "$HOME/.profile"; do
  if [ -r "$__qm_file" ]; then . "$__qm_file"; break; fi
done
unset __qm_file
__qm_prompt() { __qm_status=$?; ${MARKS}; return "$__qm_status"; }
PROMPT_COMMAND="__qm_prompt\${PROMPT_COMMAND:+; $PROMPT_COMMAND}"
`;

/** Writes the start-up files for a shell and tells how to start it with them. */
export function shellIntegration(shell: string, dir: string, userZdotdir = "") {
  switch (basename(shell)) {
    case "zsh": {
      const folder = join(dir, "zsh");
      for (const file of [".zshenv", ".zprofile", ".zlogin"]) writeWhole(join(folder, file), ZSH_OWN(file) + ZSH_NEXT);
      writeWhole(join(folder, ".zshrc"), ZSHRC);
      return { args: ["-l"], env: { ZDOTDIR: folder, QM_USER_ZDOTDIR: userZdotdir } };
    }
    case "bash": {
      const file = join(dir, "bash.sh");
      writeWhole(file, BASH);
      return { args: ["--init-file", file], env: {} };
    }
    default:
      return { args: ["-l"], env: {} };
  }
}
