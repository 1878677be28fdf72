/**
 * Where the site keeps what the PDF reader asks for by name: the characters of eastern scripts, the fonts that every
 * reader has, and ways to unpack pictures. In a file of its own, since it is long and seldom needed.
 */
export const pdfParts: Readonly<Record<string, string>> = import.meta.glob<string>(
  [
    '../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '../../../node_modules/pdfjs-dist/wasm/*.wasm',
  ],
  { query: '?url', import: 'default', eager: true, exhaustive: true },
)
