/** The analyser from the command line. */
import { execFileSync, spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import * as Json from "../core/dataStructures/json.ts";
import * as JsonUtil from "../core/dataStructures/jsonUtil.ts";
import * as Fluxmap from "../core/simulation/fluxmap.ts";
import * as Analyse_command from "../core/Zoze_rep/command/analyse_command.ts";
import * as Report from "../core/Zoze_rep/command/report.ts";
import * as State_summary from "../core/Zoze_rep/command/state_summary.ts";
import { browser } from "./browser.ts";
import { terminal } from "./terminal.ts";

/**
 * The path is relative, so the tests have to be started in the directory that has `examples`.
 */
const rods = readFileSync("examples/rods.duvov", "utf8");

/**
 * Takes what `terminal` takes, first the files by name, and gives back its screen and disk, with
 * `start` tied to the analyser. The given files are on the disk too, so they turn up in its
 * listings.
 */
function desk(...given: Parameters<typeof terminal>) {
	const { start, ...rest } = terminal(...given);
	return {
		...rest,
		analyse: (line: string) => start(Analyse_command.command, line),
	};
}

test("the example shows all that can be told in words", async () => {
	const { analyse, screen, disk } = desk({ rods });
	const line =
		"rods --compute-separating-transitions --compute-symmetries --compute-stochastic-flow-of-information";
	expect(await analyse(line)).toBe(0);
	expect(screen.text).toMatchInlineSnapshot(`
		"What never happens
		  rods:21:0-65 'glue' can never apply.
		  rods:12:8-12 There is never a Glue.

		What always holds: Sites that never have some of their states
		  Whenever Rod(top), then Rod(top[.]) or Rod(top[rim.Lid])

		What always holds: Relations between sites
		  Whenever Rod(), then Rod(clay{soft}, top[.]) or Rod(clay{hard}, top[.]) or Rod(clay{hard}, top[rim.Lid])

		What always holds: Sites that may have all of their states
		  Whenever Lid(rim), then Lid(rim[.]) or Lid(rim[top.Rod])
		  Whenever Rod(back), then Rod(back[.]) or Rod(back[back.Rod]) or Rod(back[front.Rod])
		  Whenever Rod(clay), then Rod(clay{soft}) or Rod(clay{hard})
		  Whenever Rod(front), then Rod(front[.]) or Rod(front[back.Rod]) or Rod(front[front.Rod])

		Steps without return
		  rods:15:0-133 'front to front' turns Rod(front[.]) into Rod(front[front.Rod]), and nothing leads back.
		  rods:16:0-129 'front to back' takes 2 steps that nothing leads back from, like Rod(front[.]) to Rod(front[back.Rod]).
		    Rod(front[.]) to Rod(front[back.Rod])
		    Rod(back[.]) to Rod(back[front.Rod])
		  rods:17:0-127 'back to back' turns Rod(back[.]) into Rod(back[back.Rod]), and nothing leads back.
		  rods:19:0-33 'bake' turns Rod(clay{soft}) into Rod(clay{hard}), and nothing leads back.

		Chains that can grow without end
		  Rod: back.Rod – back.Rod, front.Rod – back.Rod, front.Rod – front.Rod

		Sites that rules use together
		  Rod(back[#], clay{#}, front[#], top[#])

		Sites that nothing tells apart
		  ************
		  Agent: Rod
		    -Equivalence classes of sites for bindings states:
		        {front,back}
		    -Equivalence classes of sites (both):
		        {front,back}
		  ************

		contact.html has the contact map.
		influence.html has the influence map.
		"
	`);
	// Warnings go here as well, so this also says that there were none.
	expect(screen.errors).toBe("");
	expect([...disk.keys()]).toEqual(["rods", "contact.html", "influence.html"]);
});

test("scripts get the same as JSON, and nothing else on the standard output", async () => {
	const { analyse, disk } = desk({ rods });
	expect(
		await analyse(
			"rods --compute-separating-transitions --compute-symmetries --compute-stochastic-flow-of-information -o found.json",
		),
	).toBe(0);
	const json = Json.of_string(disk.get("found.json") ?? "");
	const found = State_summary.of_json(json);
	// This fixes the titles and their order, which scripts may count on.
	expect(Object.keys(found)).toMatchInlineSnapshot(`
		[
		  "dead rules",
		  "dead agents",
		  "refinement_lemmas",
		  "separating transitions",
		  "scc contact maps",
		  "contact map",
		  "influence map",
		  "stochastic flow",
		  "symmetric sites",
		]
	`);
	// Nothing gets lost on the way.
	expect(
		Report.print_json(
			Object.entries(found).map(([title, result]) =>
				State_summary.to_json(title as keyof typeof found, result),
			),
		),
	).toBe(disk.get("found.json"));
	expect(found["dead rules"]).toMatchObject([{ label: "glue" }]);
	expect(found["symmetric sites"]?.[0].over_binding_states).toEqual([
		["front", "back"],
	]);

	// A title that isn't known is passed over, so that an older reader can cope with newer
	// results. A known title with a wrong value has to throw, and so does a text where an object
	// belongs.
	const with_title = (title: string) => Json.object([[title, "?"]]);
	expect(State_summary.of_json(with_title("of a later version"))).toEqual({});
	for (const wrong of ["?", with_title("dead rules")])
		expect(() => State_summary.of_json(wrong)).toThrow(Json.Type_error);
});

// Graphs

const { open } = browser();

/** Its names try to break out of every format. */
const odd = `%agent: A(x{u p}, y)
%agent: Lonely()
%init: 3 A()
%init: 1 Lonely()
'a "b" \\ <i>&amp;</script>' A(x{u/p}) @ 1
'back' A(x{p/u}) @ 1
'pair' A(y[.]), A(y[.]) <-> A(y[1]), A(y[1]) @ 1, 1
%obs: 'back' |A(x{p})|
`;

/**
 * If `dot` can't be started, the status is null and not 0, and the test below is skipped.
 */
const has_graphviz = spawnSync("dot", ["-V"]).status === 0;

test.skipIf(!has_graphviz)(
	"Graphviz draws what is written for it",
	async () => {
		const { analyse, disk } = desk({ odd });
		const line =
			"odd -format dot --compute-local-traces --compute-ODE-flow-of-information";
		expect(await analyse(line)).toBe(0);
		const graphs = [...disk].filter(([name]) => name.endsWith(".dot"));
		// Without this the test could pass for the most part with hardly any graph to draw.
		expect(graphs.length).toBeGreaterThan(3);
		// `execFileSync` throws if `dot` ends with an error, so each graph is checked for its
		// syntax, also those that are not looked at below.
		const pictures = new Map(
			graphs.map(([name, input]) => [
				name,
				execFileSync("dot", ["-Tsvg"], { input, encoding: "utf8" }),
			]),
		);
		// The name has the five characters `&amp;` in it, so a right picture has `&amp;amp;`. With
		// one escape too few, a reader of the picture would see a mere `&`.
		expect(pictures.get("influence.dot")).toContain(
			">a &quot;b&quot; \\ &lt;i&gt;&amp;amp;&lt;/script&gt;</text>",
		);
		expect(pictures.get("contact.dot")).toContain(">x{u p}</text>");
	},
);

test("pages draw themselves, and other programs can read the rest", async () => {
	const { analyse, disk } = desk({ odd });
	// The formats have different suffixes, so the three runs can share a disk without asking
	// whether to overwrite.
	for (const format of ["html", "gephi", "dim"])
		expect(await analyse(`odd -format ${format}`)).toBe(0);
	const page = await open();
	await page.goto("about:blank");
	const asked: string[] = [];
	// Listening starts once the blank page is there, so only what the two pages ask for is
	// counted. The check has to come after both have been drawn.
	page.on("request", (request) => asked.push(request.url()));

	await page.setContent(disk.get("contact.html") ?? "");
	await page.getByRole("button", { name: "y.A", exact: true }).waitFor();
	const title = page.getByRole("heading", { name: "What can bind to what" });
	// Without a box the value is undefined, which fails the check too.
	expect((await title.boundingBox())?.y).toBeLessThan(50);
	await page.setContent(disk.get("influence.html") ?? "");
	await page
		.locator("text", { hasText: 'a "b" \\ <i>&amp;</script>' })
		.waitFor();
	expect(asked).toEqual([]);

	// The function runs in the browser, which has a `DOMParser` but not the variables of this
	// test, so the text is handed over. A text that isn't proper XML yields a `parsererror`
	// without a label, and the comparison fails.
	const labels = await page.evaluate((text) => {
		const graph = new DOMParser().parseFromString(text, "application/xml");
		return Array.from(graph.querySelectorAll("node, parsererror"), (node) =>
			node.getAttribute("label"),
		);
	}, disk.get("influence.gexf") ?? "");
	// The reversible rule gives two nodes, the second with `_rev`. The last `back` is the
	// variable, which has the same name as a rule and still needs a node of its own.
	const names = [
		'a "b" \\ <i>&amp;</script>',
		"back",
		"pair",
		"pair_rev",
		"back",
	];
	expect(labels).toEqual(names);

	const table = JsonUtil.read_of_string(
		disk.get("influence.dim") ?? "",
		Fluxmap.codec,
	);
	expect(table.din_rules).toEqual(names);
	// The last row is that of the variable, which does nothing.
	expect([...table.din_fluxs].slice(-5)).toEqual([0, 0, 0, 0, 0]);
	// The row of the first rule, with the columns in the order of `names`. It turns u into p, and
	// p is what the rule `back` at 1 and the variable `back` at 4 ask for. The two directions of
	// `pair` only look at y.
	expect([...table.din_fluxs].slice(0, 5)).toEqual([0, 3, 0, 0, 3]);
});

test("rules that make the same of an agent share an arrow on a page", async () => {
	const { analyse, disk } = desk({
		model: `%agent: A(x{u p}) %init: 1 A()
'one' A(x{u/p}) @ 1
'two' A(x{u/p}) @ 2
'back' A(x{p/u}) @ 1`,
	});
	expect(await analyse("model --compute-local-traces")).toBe(0);
	const page = disk.get("traces/A_x_1.html") ?? "";
	expect(page).toContain("<title>What becomes of A(x{#})</title>");
	// Picks the texts of elements whose last attribute is `y`. They are sorted, as their order in
	// the drawing doesn't matter. Both rules turn u into p, so they have to appear as the single
	// label `one, two`.
	expect(page.match(/(?<=y="[^"]*">)[^<]+(?=<)/g)?.sort()).toEqual([
		"A(x{p})",
		"A(x{u})",
		"back",
		"beginning",
		"initial mixture",
		"one, two",
	]);
});

test("a page without anything to draw says so", async () => {
	const { analyse, disk } = desk({ model: "%agent: A()" });
	expect(await analyse("model")).toBe(0);
	expect(disk.get("influence.html")).toContain("There is nothing to show.");
});

test("a graph that nobody could read on a page is left to other programs", async () => {
	const states = Array.from({ length: 30 }, (_, i) => `s${i}`);
	// Each state is paired with each, itself included: 30 times 30 rules make the 900 nodes of the
	// message.
	const rules = states.flatMap((one) =>
		states.map((other) => `A(x{${one}/${other}}) @ 1`),
	);
	const { analyse, disk, screen } = desk({
		model: `%agent: A(x{${states.join(" ")}}) %init: 1 A() ${rules.join("\n")}`,
	});
	// The contact map is switched off so that the influence map is all that gets written. The
	// status is 0 although there is a message: the graph isn't lost, only its format is another.
	expect(await analyse("model --no-compute-contact-map")).toBe(0);
	expect([...disk.keys()]).toEqual(["model", "influence.dot"]);
	expect(screen.errors).toContain("A page can't show 900 nodes and");
	// What dot would never be done with.
	expect(disk.get("influence.dot")).toContain("(sfdp -Tpdf ");
});

// Files

test("nothing is overwritten unless the user says so", async () => {
	const files = { rods, "contact.html": "old", "traces/Rod.html": "old" };
	const silent = desk(files);
	expect(await silent.analyse("rods")).toBe(2);
	expect(silent.disk.get("contact.html")).toBe("old");
	// One answer is enough: of the files that this run writes, only `contact.html` is there
	// already.
	const willing = desk(files, { answers: ["y"] });
	expect(await willing.analyse("rods")).toBe(0);
	expect(willing.disk.get("contact.html")).not.toBe("old");
	const elsewhere = desk(files);
	expect(
		await elsewhere.analyse(
			"rods -d out --output-contact-map-directory maps --output-influence-map i.gexf --output-log-directory log --verbosity-level High",
		),
	).toBe(0);
	// The first three are the given files. The other directories and the file name are all taken
	// to be within `out`, so nothing old is in the way and no answer is needed.
	expect([...elsewhere.disk.keys()].slice(3)).toEqual([
		"out/log/log.txt",
		"out/maps/contact.html",
		"out/i.gexf",
	]);
	expect(elsewhere.disk.get("out/log/log.txt")).toMatch(/^bake applies$/m);
});

test("a file that can't be written costs no other one", async () => {
	const { analyse, disk, screen } = desk({ rods }, { full: "contact" });
	// The status tells of the failure, but the influence map has to be written all the same, and
	// with its content.
	expect(await analyse("rods")).toBe(2);
	expect(screen.errors).toContain("Warning: contact.html can't be written");
	expect(disk.get("influence.html")).toContain("bake");
});

// Options

test.each([
	["--help", 0, "Actions"],
	["rods --counters-domain am", 2, "(mi, non-rel or oct): am"],
	["rods -format svg", 2, "(html, dot, gephi or dim): svg"],
	["rods --verbosity-level 3", 2, "(Mute, Low, Medium, High or Full): 3"],
	["rods -syntax 5", 2, "(V3 or V4): 5"],
	["rods --dump-all", 2, "There is no option --dump-all"],
	["-d out", 2, "There is no model to analyse"],
	["rods rods", 2, "rods is named twice"],
	["wrong", 3, 'File "wrong", line 2, characters 7-8:\nA() -> B() @ 1'],
	["older", 3, 'older is in the older syntax, which needs "-syntax 3"'],
	["older -syntax 3 -mode batch", 0, "older:2:0-"],
])("%j ends with status %i and says %j", async (line, status, text) => {
	const { analyse, screen } = desk({
		rods,
		wrong: "%agent: A()\nA() -> B() @ 1",
		older: "%agent: A(x~u~p,y)\n'never' A(x~p) -> A(x~u) @ 1\n%init: 1 A()",
	});
	expect(await analyse(line)).toBe(status);
	// Both outputs are searched, so the table doesn't say on which of them a text appears.
	expect(screen.text + screen.errors).toContain(text);
});

test("what is switched off is no longer found", async () => {
	const { analyse, screen } = desk({ rods });
	const facts = async (...words: readonly string[]): Promise<string> => {
		await analyse(["rods -mode batch", ...words].join(" "));
		// This has to be the text of the last run only. If the screen still had that of the first,
		// the checks for what is missing would fail.
		return screen.text;
	};
	// With empty brackets this matches relations between sites only. What is said of a single site
	// starts like `Whenever Rod(top)`, so the last check uses the bare `Whenever` to rule out
	// both.
	const relation = "Whenever Rod(), then";
	expect(await facts()).toContain(relation);
	expect(await facts("--no-views-domain")).not.toContain(relation);
	expect(await facts("--verbosity-level Mute")).not.toContain("Whenever");
});
