/** Hands over files to the person, and drawings as pictures that look like the page. */
import type * as Project from "../state/project.ts";
import * as State_file from "../state/state_file.ts";

export function save_file(
	parts: readonly BlobPart[],
	type: string,
	name: string,
): void {
	const link = document.createElement("a");
	link.href = URL.createObjectURL(new Blob([...parts], { type }));
	link.download = name;
	link.click();
	// The browser has long begun to read it by then.
	setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** The name of a file without its folder. */
export const name_alone = (name: string): string =>
	name.replace(/^.*[/\\]/s, "");

/** And without its ending, for a file of another format. */
export const stem = (name: string): string =>
	name_alone(name).replace(/(?<=.)\.[^.]*$/, "");

/** The person has the text from then on, so it counts as saved. */
export function save_model_file(file: Project.file): void {
	const text = file.text.peek();
	save_file([text], "application/octet-stream", file.name);
	State_file.set_saved(file, text);
}

/** What an element has from its parent, unless the style sheet says otherwise. */
const inherited = [
	"fill",
	"fill-opacity",
	"stroke",
	"stroke-opacity",
	"stroke-width",
	"stroke-dasharray",
	"stroke-linecap",
	"stroke-linejoin",
	"paint-order",
	"vector-effect",
	"font-family",
	"font-size",
	"font-weight",
	"text-anchor",
];

/** Belongs to the page, not to the picture. */
const of_page = /^(class|style|role|tabindex|aria-.*)$/;

/**
 * The drawing as a document of its own: the looks that the style sheet gives to each
 * element are written at the element. What is there for the screen only stays behind.
 */
function document_of(drawing: SVGSVGElement): string {
	const copy = drawing.cloneNode(true) as SVGSVGElement;
	const copies = [copy, ...copy.querySelectorAll("*")];
	[drawing, ...drawing.querySelectorAll("*")].forEach((element, i) => {
		const looks = getComputedStyle(element);
		if (looks.display === "none" || element.hasAttribute("data-screen-only")) {
			copies[i].remove();
			return;
		}
		for (const name of copies[i].getAttributeNames())
			if (of_page.test(name)) copies[i].removeAttribute(name);
		const parent =
			element !== drawing && element.parentElement
				? getComputedStyle(element.parentElement)
				: undefined;
		for (const name of inherited) {
			const value = looks.getPropertyValue(name);
			if (value !== parent?.getPropertyValue(name))
				copies[i].setAttribute(name, plain(value));
		}
		if (looks.opacity !== "1") copies[i].setAttribute("opacity", looks.opacity);
	});
	const paper = document.createElementNS(drawing.namespaceURI, "rect");
	paper.setAttribute("width", "100%");
	paper.setAttribute("height", "100%");
	paper.setAttribute("fill", getComputedStyle(document.body).backgroundColor);
	copy.prepend(paper);
	copy.setAttribute("version", "1.1");
	return new XMLSerializer().serializeToString(copy);
}

/** Few other programs know colours that were mixed. */
const plain = (value: string): string =>
	value.replace(/color\(srgb ([^/)]+)\)/, (_, parts: string) => {
		const bytes = parts.trim().split(" ");
		return `rgb(${bytes.map((part) => Math.round(255 * Number(part))).join(", ")})`;
	});

const svg_type = "image/svg+xml";

const svg_head = `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN"
 "http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd">
`;

export const save_svg = (drawing: SVGSVGElement, name: string): void =>
	save_file([svg_head, document_of(drawing)], svg_type, name);

/** In as many points as the screen has for it. */
export async function save_png(
	drawing: SVGSVGElement,
	name: string,
): Promise<void> {
	const blob = new Blob([document_of(drawing)], { type: svg_type });
	const image = new Image();
	image.src = URL.createObjectURL(blob);
	try {
		await image.decode();
		const canvas = document.createElement("canvas");
		canvas.width = Math.trunc(image.width * devicePixelRatio);
		canvas.height = Math.trunc(image.height * devicePixelRatio);
		const paper = canvas.getContext("2d");
		paper?.drawImage(image, 0, 0, canvas.width, canvas.height);
		const png = await new Promise<Blob | null>((done) => canvas.toBlob(done));
		if (png === null) throw new Error("the picture is too large");
		save_file([png], png.type, name);
	} finally {
		URL.revokeObjectURL(image.src);
	}
}
