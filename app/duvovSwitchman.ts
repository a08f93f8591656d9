/** The model files and the simulator of a project, as a program beside the page. */
import { setImmediate } from "node:timers/promises";
import * as Switchman from "../core/api/switchman.ts";
import * as Message_loop from "./message_loop.ts";

Message_loop.start((post) => Switchman.on_message(() => setImmediate(), post));
