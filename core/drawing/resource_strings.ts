/** The scripts that pages carry with them. */
export { default as flux } from "./pages/flux.js?raw";
export { default as save_file } from "./pages/save_file.js?raw";
