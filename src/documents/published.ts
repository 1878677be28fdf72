/*
 * Gathers the writers and readers of documents into one object for each kind of document. Most
 * entries hand a function on unchanged. A few adapt it, so that callers get plain strings where
 * the inner functions return an object with a `text`. The writer of PDF from HTML is loaded only
 * when it is called.
 */
import * as destinations from '#documents/destinations'
import * as cells from '#documents/office/cell-names'
import { chartXml } from '#documents/office/chart'
import { evalFormula116, recalcWorkbook116 } from '#documents/office/formulas'
import { notesXml116, slideXml116 } from '#documents/office/slide'
import * as decks from '#documents/office/slides'
import * as documents from '#documents/office/word'
import * as workbooks from '#documents/office/workbook'
import { xmlEscape116 } from '#documents/office/xml'
import { isWellFormed } from '#documents/office/xml-check'
import { fillForm116 } from '#documents/pdf/form'
import { parseCss116, parseHtmlBlocks116 } from '#documents/pdf/html-blocks'
import type { PageOptions, PagesResult } from '#documents/pdf/html-to-pdf'
import { extractPdf116, mergePdfs116, splitPdf116 } from '#documents/pdf/merge-and-split'
import { parsePdfObjects116 } from '#documents/pdf/objects'
import { textOf } from '#rules/text'

/** The writers of documents, for callers from outside. */
export const Word116 = {
  xmlEscape116,
  // Callers may pass a value of whatever type, so it goes through `textOf` before the check.
  xmlWellFormed116: (text: unknown): boolean => isWellFormed(textOf(text)),
  guardExtension116: documents.guardExtension116,
  validateSpec116: documents.validateSpec116,
  compileDocument116: documents.compileDocument116,
}

export const Deck116 = {
  xmlEscape116,
  validateSpec116: decks.validateSpec116,
  assembleGate116: decks.assembleGate116,
  slideXml116: (slide: decks.Slide): string => slideXml116(slide).text,
  notesXml116: (slide: decks.Slide): string => notesXml116(slide).text,
  compileDeck116: decks.compileDeck116,
}

/**
 * The spread comes first, so a later key would win over a cell function of the same name.
 */
export const Workbook116 = {
  ...cells,
  evalFormula116,
  recalcWorkbook116,
  xmlEscape116,
  xmlWellFormed116: workbooks.xmlWellFormed116,
  validateSpec116: workbooks.validateSpec116,
  compileWorkbook116: workbooks.compileWorkbook116,
  validateArchive116: workbooks.validateArchive116,
  // The number goes only into `ref`, not into the XML: 3 gives `chart3`. Keeping the numbers
  // distinct is up to the caller.
  chartXml116: (chart: Parameters<typeof chartXml>[0], number: number): { chartXml: string; ref: string } => ({
    chartXml: chartXml(chart).text,
    ref: `chart${number}`,
  }),
}

export const Pdf116 = {
  parseHtmlBlocks116,
  parseCss116,
  /** Its writer is large. */
  async buildPdfFromHtml116(html: string, css: string, options?: PageOptions): Promise<PagesResult> {
    // A static import would load this module along with the page's other code. Only its types are
    // imported above, and those are gone at run time.
    return (await import('#documents/pdf/html-to-pdf')).buildPdfFromHtml116(html, css, options)
  },
  parsePdfObjects116,
  mergePdfs116,
  splitPdf116,
  extractPdf116,
  fillForm116,
  hexToRgb116(hex: string): [red: number, green: number, blue: number] | null {
    // Short colours are doubled digit by digit: `#fa0` becomes `ffaa00`, which gives 255, 170 and
    // 0. Four or eight digits, as with transparency, end in null.
    const digits = hex.replace(/^#/, '').replace(/^([\da-f])([\da-f])([\da-f])$/i, '$1$1$2$2$3$3')
    if (!/^[\da-f]{6}$/i.test(digits)) return null
    const part = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16)
    return [part(0), part(2), part(4)]
  },
}

export const Destinations116 = { ...destinations }
