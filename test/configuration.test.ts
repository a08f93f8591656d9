import { expect, test } from "vitest";
import * as Ast from "../core/grammar/ast.ts";
import * as Cst from "../core/grammar/cst.ts";
import * as Kparser4 from "../core/grammar/kparser4.ts";
import * as Configuration from "../core/terms/configuration.ts";

const parse = (text: string) => {
	const { statements } = Kparser4.model(text, "");
	const { configurations } = Cst.append_to_compil(Ast.empty_compil, statements);
	return Configuration.parse(configurations);
};

test("a model sets its parameters, the last word holds", () => {
	const { conf, story_compression, story_format, story_file } = parse(`
		%def: "seed" "7" %def: "seed" "8"
		%def: "initial_time" "2"
		%def: "plot_period" "3" "events"
		%def: "stories" "weak" "none"
		%def: "story_format" "html" %def: "story_file" "s"`);
	expect(conf).toEqual({
		...Configuration.default_configuration,
		seed: 8,
		initial_time: 2,
		plot_period: { kind: "DE", events: 3 },
	});
	expect(story_compression).toEqual({ none: true, weak: true, strong: false });
	expect([story_format, story_file]).toEqual(["html", "s"]);
});

test.each<Partial<Configuration.t>>([
	{},
	{
		progress_size: 10,
		progress_mark: "=",
		report_when_stuck: false,
		max_null_events: 3,
		initial_time: 0.1 + 0.2,
		plot_file: "a b.svg",
		plot_period: { kind: "DT", time: 1e-7 },
		seed: -4,
		trace_file: "t",
		activities_file: "a",
	},
	{
		plot_period: { kind: "DE", events: 12 },
		limit: { kind: "DT", time: 0.5 },
		initial_event: 3,
	},
])(
	"the configuration %j is printed as statements that read back",
	(changes) => {
		const conf = { ...Configuration.default_configuration, ...changes };
		expect(parse(Configuration.print(conf)).conf).toEqual(conf);
	},
);

test.each([
	['"seed" "1" "2"', "Wrong number of values", 6, 12],
	['"plot_period" "1" "time" "2"', "Wrong number of values", 6, 19],
	['"seed" "1.5"', 'The value "1.5" should be an integer', 13, 18],
	['"initial_time" "soon"', "should be a real number", 21, 27],
	['"report_when_stuck" "yes"', "should be true or false", 26, 31],
	['"progress_mark" "##"', "should be a single character", 22, 26],
	['"plot_period" "1" "hours"', "should be events or time", 24, 31],
	['"plot_period" "0" "events"', "should be greater than 0", 20, 23],
	['"story_format" "gif"', "should be dot, html or json", 21, 26],
	['"stories" "weak" "all"', "should be none, weak or strong", 23, 28],
	['"speed" "1"', 'no parameter "speed"', 6, 13],
])("the parameter %s is refused at its place", (words, message, from, to) => {
	expect(() => parse(`%def: ${words}`)).toThrow(
		expect.objectContaining({
			message: expect.stringContaining(message),
			range: {
				file: "",
				from: { line: 1, chr: from },
				to: { line: 1, chr: to },
			},
		}),
	);
});
