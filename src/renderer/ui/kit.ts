// The kit's style sheets in their order: import it before any view.
import "./base.css";
import "./controls.css";
import "./tags.css";
import "./fields.css";
import "./floats.css";
import "./room.css";
import "./lists.css";
import "./activity.css";
