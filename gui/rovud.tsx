/** The page: it starts what it knows, and shows it. */
import { render } from "preact";
import "./rovud.css";

render(<main />, document.body);
