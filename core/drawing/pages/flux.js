// Draws flux maps: an arc for each rule around a circle, and a ribbon between two
// rules for what the events of one did to the activity of the other.
// biome-ignore lint/correctness/noUnusedVariables: the page calls it
function fluxMap(configuration) {
	const element = (id) => document.getElementById(id);
	const correction = element(configuration.selectCorrectionId);
	const rules = element(configuration.rulesCheckboxesId);
	// Without an id for the drawing, a new one is added to the element flux_container, which the
	// page must then have.
	const surface = configuration.svgId
		? element(configuration.svgId)
		: element("flux_container").appendChild(shape("svg"));
	const width = configuration.width ?? 960;
	const height = configuration.height ?? 700;
	// On the default sheet this gives 259, and 267 for the outer radius, which leaves 83 units
	// above and below the circle for names.
	const innerRadius = 0.37 * Math.min(width, height);
	const outerRadius = innerRadius + 8;

	// An empty map, so that the controls can already be used, and a drawing made, before setFlux
	// brings the first one.
	let flux = {
		din_kind: "ABSOLUTE",
		din_start: 0,
		din_end: 0,
		din_rules: [],
		din_hits: [],
		din_fluxs: [],
	};
	let selectedRules = [];
	let selfInfluence = false;

	function setFlux(newFlux) {
		const names = newFlux.din_rules;
		// A newer map of the same rules, in the same order, keeps the selection and the correction
		// that the person has chosen.
		const isSame =
			names.length === flux.din_rules.length &&
			names.every((name, i) => name === flux.din_rules[i]);
		flux = newFlux;
		if (!isSame) {
			// The rule in the first place starts unselected, the others selected.
			selectedRules = names.map((_, i) => i > 0);
			render_controls();
		}
		render();
	}

	function render() {
		const events = flux.din_hits.reduce((sum, hits) => sum + hits, 0);
		element(configuration.beginTimeId).textContent = flux.din_start;
		element(configuration.endTimeId).textContent = flux.din_end;
		element(configuration.nbEventsId).textContent = events;
		drawDIM();
	}

	function render_controls() {
		// Setting the value from code fires no change event, so nothing is drawn here; setFlux and
		// toggleSelectedRules draw afterwards, when the choice is already reset.
		correction.value = "none";
		correction.style.visibility =
			flux.din_kind === "ABSOLUTE" ? "visible" : "hidden";
		rules.replaceChildren(
			...flux.din_rules.map((name, i) => {
				const box = document.createElement("input");
				box.type = "checkbox";
				box.checked = selectedRules[i];
				box.addEventListener("change", () => aClick(i));
				const label = document.createElement("label");
				label.className = "checkbox-inline";
				label.append(box, `${name} (${flux.din_hits[i]} occurences)`);
				const group = document.createElement("div");
				group.className = "input-group";
				group.append(label);
				return group;
			}),
		);
	}

	function aClick(i) {
		selectedRules[i] = !selectedRules[i];
		drawDIM();
	}

	function toggleSelfInfluence() {
		selfInfluence = !selfInfluence;
		drawDIM();
	}

	function toggleSelectedRules() {
		selectedRules = selectedRules.map((isSelected) => !isSelected);
		// The boxes hold their own state, so they are made anew to show the inverted selection.
		render_controls();
		drawDIM();
	}

	function pointValue(i, j, entry) {
		if (i === j && !selfInfluence) return 0;
		const divisors = {
			none: 1,
			hits: flux.din_hits[i],
			time: flux.din_end - flux.din_start,
		};
		const divisor = divisors[correction.value];
		// Only the size counts here, because arcs can't have a negative length; drawDIM takes the
		// sign from the map again. An entry of -6 from a rule with 3 hits gives 2 when corrected
		// by hits, and 0 if there were no hits.
		return divisor === 0 ? 0 : Math.abs(entry) / divisor;
	}

	function drawDIM() {
		// Rows of the matrix are places in this list, not in the map. With rules 0, 2 and 3
		// selected, row 1 is rule 2, so names and entries of the map must be looked up through it.
		const chosen = flux.din_rules.flatMap((_, i) =>
			selectedRules[i] ? [i] : [],
		);
		const matrix = chosen.map((i) =>
			chosen.map((j) => pointValue(i, j, flux.din_fluxs[i][j])),
		);
		const { groups, chords } = chordLayout(matrix, 0.05);
		surface.setAttribute("width", width);
		surface.setAttribute("height", height);
		surface.style.overflow = "visible"; // Long names need more room.
		const drawing = shape("g", {
			transform: `translate(${width / 2},${height / 2})`,
		});
		surface.replaceChildren(drawing);

		const ribbons = chords.map(({ source, target }) => {
			// The source is the greater of the two pieces, so colour and number both tell of the
			// stronger direction, and the weaker one shows only as the width of the other end.
			const isNegative =
				flux.din_fluxs[chosen[source.row]][chosen[source.column]] < 0;
			const ribbon = shape("path", {
				d: ribbonPath(source, target, innerRadius),
				fill: isNegative ? "#FF0000" : "#00FF00",
				stroke: isNegative ? "#B30000" : "#00B300",
				"fill-opacity": 0.7,
				style: "transition: opacity 0.3s",
			});
			const angle = (source.start + source.end) / 2;
			const isLeft = angle > Math.PI;
			const label = shape(
				"text",
				{
					transform: `rotate(${degrees(angle) - 90})translate(${innerRadius - 10})${isLeft ? "rotate(180)" : ""}`,
					"text-anchor": isLeft ? "start" : "end",
					dy: ".35em",
				},
				source.value.toExponential(2),
			);
			return { source, target, parts: [ribbon, label] };
		});
		const fade = (row, opacity) => {
			for (const { source, target, parts } of ribbons)
				if (source.row !== row && target.row !== row)
					for (const part of parts) part.style.opacity = opacity;
		};

		for (const { row, start, end } of groups) {
			const d = sectorPath(start, end, innerRadius, outerRadius);
			const angle = (start + end) / 2;
			const isLeft = angle > Math.PI;
			const name = shape(
				"text",
				{
					transform: `rotate(${degrees(angle) - 90})translate(${innerRadius + 10})${isLeft ? "rotate(180)" : ""}`,
					"text-anchor": isLeft ? "end" : "start",
					dy: ".35em",
				},
				flux.din_rules[chosen[row]],
			);
			// Lies over the black sector and its name, and takes the mouse: while it is over a
			// rule, ribbons that don't touch that rule fade.
			const cover = shape("path", { d, fill: "#222222" });
			cover.addEventListener("mouseover", () => fade(row, 0.1));
			cover.addEventListener("mouseout", () => fade(row, 1));
			drawing.append(
				shape("path", { d, fill: "#000000", stroke: "#000000" }),
				name,
				cover,
			);
		}
		drawing.append(...ribbons.flatMap(({ parts }) => parts));
	}

	function exportJSON(filename) {
		try {
			// Saves the whole map as it was given, whatever the selection and the correction.
			saveFile(JSON.stringify(flux), "application/json", filename);
		} catch (error) {
			alert(error);
		}
	}

	// These listeners are never removed, so calling fluxMap twice for the same controls would make
	// both drawings react.
	correction.addEventListener("change", drawDIM);
	element(configuration.checkboxSelfInfluenceId).addEventListener(
		"click",
		toggleSelfInfluence,
	);
	element(configuration.toggleRulesId).addEventListener(
		"click",
		toggleSelectedRules,
	);
	return {
		setFlux,
		exportJSON,
		render,
		drawDIM,
		render_controls,
		aClick,
		toggleSelfInfluence,
		toggleSelectedRules,
	};

	function shape(name, attributes = {}, text = "") {
		const made = document.createElementNS("http://www.w3.org/2000/svg", name);
		for (const [key, value] of Object.entries(attributes))
			made.setAttribute(key, value);
		made.textContent = text;
		return made;
	}

	function degrees(angle) {
		return (angle * 180) / Math.PI;
	}

	// Each row has an arc as long as its sum; within it, the greatest piece comes first.
	// A ribbon joins the piece of one row for another with that of the other for it.
	function chordLayout(matrix, gap) {
		const sums = matrix.map((row) => row.reduce((sum, x) => sum + x, 0));
		const total = sums.reduce((sum, x) => sum + x, 0);
		// With a gap of 0.05, 126 rows would need 6.3 of the 6.28 radians; the room is then 0 and
		// the arcs have no length.
		const room = Math.max(0, 2 * Math.PI - gap * matrix.length);
		// Without this case, a matrix of zeros would make every angle NaN.
		const scale = total === 0 ? 0 : room / total;
		const pieces = matrix.map(() => []);
		let angle = 0;
		const groups = matrix.map((values, row) => {
			const start = angle;
			const columns = values.map((_, column) => column);
			columns.sort((a, b) => values[b] - values[a]);
			for (const column of columns) {
				const value = values[column];
				const end = angle + value * scale;
				// Stored by column although the angles follow the sorted order, so that the pair
				// of a piece is found at pieces[j][i] below.
				pieces[row][column] = { row, column, value, start: angle, end };
				angle = end;
			}
			const group = { row, start, end: angle };
			angle += gap;
			return group;
		});
		const chords = [];
		for (let i = 0; i < matrix.length; i++)
			for (let j = i; j < matrix.length; j++) {
				// As j starts at i, each pair comes up once. On the diagonal both are the same
				// piece, and the ribbon returns to where it began.
				const [one, other] = [pieces[i][j], pieces[j][i]];
				if (one.value === 0 && other.value === 0) continue;
				chords.push(
					one.value < other.value
						? { source: other, target: one }
						: { source: one, target: other },
				);
			}
		return { groups, chords };
	}

	// Angles count from the top.
	function point(angle, radius) {
		// Angle 0 gives 0,-radius, the top, as y grows downwards in SVG; a quarter turn gives
		// radius,0, the right.
		return `${radius * Math.sin(angle)},${-radius * Math.cos(angle)}`;
	}

	function arc(from, to, radius) {
		// Only the end is written, so the pen must already be at from. Two arcs of this radius
		// join the same points, and the flags choose between them: more than half a turn needs the
		// long one.
		const isLong = Math.abs(to - from) > Math.PI ? 1 : 0;
		const isClockwise = to > from ? 1 : 0;
		return `A${radius},${radius} 0 ${isLong},${isClockwise} ${point(to, radius)}`;
	}

	function sectorPath(start, end, inner, outer) {
		// The inner arc runs back from end to start, which makes it anticlockwise and closes the
		// band.
		return `M${point(start, outer)}${arc(start, end, outer)}L${point(end, inner)}${arc(end, start, inner)}Z`;
	}

	function ribbonPath(source, target, radius) {
		// Both sides bend towards the middle of the circle, their control point, so the drawing
		// must be centred on 0,0. A target of value 0 narrows to a point.
		return `M${point(source.start, radius)}${arc(source.start, source.end, radius)}Q0,0 ${point(target.start, radius)}${arc(target.start, target.end, radius)}Q0,0 ${point(source.start, radius)}Z`;
	}
}
