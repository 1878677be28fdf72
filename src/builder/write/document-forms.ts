/**
 * Gives the instructions for a file from which a document is made, chosen by the end of its path.
 * The text comes back with a blank line in front, ready to go behind a prompt, and is empty for
 * other paths. The sentence here is shared by the forms that carry text; the style sheet's form
 * goes without it.
 */
const noGaps = 'No text may hold TODO, FIXME, "placeholder", "lorem ipsum" or three full stops in a row.'

/**
 * The last two patterns want a character before ".src", so "docs/report.src/index.html" matches,
 * while "src/index.html" and "docs/.src/index.html" don't. A double backslash in these templates
 * reaches the model as one.
 */
const forms: readonly (readonly [path: RegExp, form: string])[] = [
  [
    /\.workbook\.spec\.json$/i,
    `This file is JSON from which an Excel workbook is made:
{"title": "…", "sheets": [{"name": "Costs", "headerRow": true, "rows": [["Item", "Price"], ["Tea", 2.5], ["Sum", {"f": "=SUM(B2:B2)"}]], "charts": [{"type": "bar", "title": "…", "categories": ["Tea"], "series": [{"name": "Price", "values": [2.5]}]}]}]}
A cell is a number, a text, true, false, null, or {"f": "=…"} for a formula. Formulas know SUM, AVERAGE, MIN, MAX, COUNT, COUNTA and IF, and no other function. Charts are "bar", "line" or "pie", and optional. A sheet's name has 31 characters at most, none of [ ] : * ? / \\, and no blank if a formula names it. ${noGaps}`,
  ],
  [
    /\.deck\.spec\.json$/i,
    `This file is JSON from which a PowerPoint deck is made:
{"title": "…", "slides": [{"id": "intro", "title": "…", "bullets": ["…"], "notes": "…", "sources": ["…"]}]}
Each slide needs an id of its own and a title. The id of a slide that was there before stays as it is; one that is taken out is named in "removedSlideIds": ["…"] beside the slides. ${noGaps}`,
  ],
  [
    /\.document\.spec\.json$/i,
    `This file is JSON from which a Word document is made:
{"title": "…", "blocks": [{"type": "heading", "level": 1, "text": "…"}, {"type": "paragraph", "text": "…"}, {"type": "list", "items": ["…"]}, {"type": "table", "rows": [["Name", "Age"], ["Ann", "31"]]}]}
Headings have the levels 1 to 3. The first row of a table is its head. ${noGaps}`,
  ],
  [
    /[^/]\.src\/index\.html$/i,
    `This page becomes a PDF. All of its text stands in h1, h2, h3, p, ul, ol, table or blockquote, between which hr and img may stand; other text would be lost. Pictures are embedded as data URLs. No scripts. ${noGaps}`,
  ],
  [
    /[^/]\.src\/style\.css$/i,
    'This style sheet is for a PDF. It has rules for h1, h2, h3 and p alone, with font-size in pt, color as #rrggbb, and text-align.',
  ],
]

/** What a file has to hold from which a document is made. Nothing for any other. */
export function documentForm(path: string): string {
  // The first match wins, so a broader pattern belongs behind a narrower one. Without a g flag the
  // patterns keep no position between calls.
  const form = forms.find(([ending]) => ending.test(path))?.[1]
  return form ? `\n\n${form}` : ''
}
