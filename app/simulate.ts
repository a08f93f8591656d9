/** `npm run simulate -- FILE...`: models in a terminal. */
import { readFileSync } from "node:fs";
import * as Failure from "../core/dataStructures/failure.ts";
import type * as Host from "../core/dataStructures/host.ts";
import * as Ast from "../core/grammar/ast.ts";
import * as Model_file from "../core/grammar/model_file.ts";
import * as Parser4 from "../core/grammar/parser4.ts";

const terminal: Host.t = {
	read_file: (name) => {
		try {
			return readFileSync(name, "utf8");
		} catch (error) {
			const { message } = error as Error;
			terminal.print_error(`${name} can't be read. ${message}\n`);
			throw new Failure.Exit(2);
		}
	},
	print: (text) => process.stdout.write(text),
	print_error: (text) => process.stderr.write(text),
};

function simulate(files: readonly string[]): void {
	if (files.length === 0) {
		terminal.print_error(
			"Which model? Try: npm run simulate -- examples/binding.duvov\n",
		);
		throw new Failure.Exit(2);
	}
	files.reduceRight(
		(compil, file) => Model_file.compile(terminal, Parser4.model, compil, file),
		Ast.empty_compil,
	);
	terminal.print("The model reads well. It can't be run yet.\n");
}

try {
	simulate(process.argv.slice(2));
} catch (error) {
	if (!(error instanceof Failure.Exit)) throw error;
	process.exitCode = error.status;
}
