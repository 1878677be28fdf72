/*
 * Turns code into a PNG that looks like an editor window. The code is split into lines of coloured
 * pieces by walking through the highlighter's markup, then wrapped to the width of the picture and
 * painted on a canvas. Lines stay arrays of pieces throughout, and an empty array is an empty
 * line. If the full-size canvas gives no image, the same lines are drawn once more with a limit on
 * the height.
 */
import { libraries, loadHighlighter76 } from '#files/libraries'
import { cut, safely } from '#rules/text'

export interface Token {
  text: string
  color: string
}

const longest = 20_000
const usualColor = '#abb2bf'
/** By the classes with which the highlighter marks what it has found. */
const colors: Readonly<Record<string, string>> = {
  ...{ keyword: '#c678dd', built_in: '#e5c07b', type: '#e5c07b', string: '#98c379', number: '#d19a66' },
  ...{ literal: '#d19a66', comment: '#7f848e', title: '#61afef', attr: '#d19a66', variable: '#e06c75' },
  ...{ function: '#61afef', params: usualColor, operator: '#56b6c2', punctuation: usualColor, meta: '#e5c07b' },
  ...{ regexp: '#98c379', 'selector-class': '#e5c07b', 'selector-id': '#61afef' },
}

const line = { height: 21, font: '14px Menlo, Consolas, "Liberation Mono", monospace' }
const label = { color: '#7f848e', font: '12px Menlo, Consolas, monospace' }
const edge = { side: 24, top: 44, bottom: 20 }
const widest = 1200
/** In pixels. Phones draw nothing at all on a larger surface. */
const tallest = 13_000
/** Room for the three dots and the name of the language. */
const narrowest = 200
const dots = ['#ff5f56', '#ffbd2e', '#27c93f']

/** A picture of code as an editor shows it, drawn on the device. */
export async function render({ code, language = '' }: { code: string; language?: string }) {
  if (!code.trim()) throw new Error('nothing to render — the code is empty')
  if (code.length > longest) {
    throw new Error(`that code is too long for one image (${code.length} characters — the limit is ${longest})`)
  }
  // `tokenizeLines40` doesn't wait for anything: it takes the highlighter from `libraries` as it
  // finds it, and without one the picture would have a single colour.
  await loadHighlighter76()
  const lines = tokenizeLines40(code.replaceAll('\t', '  '), language)
  const drawn = (most: number) => {
    const canvas = draw(lines, cut(language.trim(), 30), most)
    return new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/png'))
  }
  // Without a limit, 1000 lines that need no wrapping are 44 + 21 × 1000 + 20 = 21,064 pixels high
  // and drawn at scale 1. The second try would draw them at 13,000 / 21,064, about 0.62.
  const whole = await drawn(Number.POSITIVE_INFINITY)
  const blob = whole?.size ? whole : await drawn(tallest)
  // Null means that the canvas gave no file, a blob of size 0 that the file has nothing in it.
  if (!blob?.size) throw new Error(blob ? 'carbon image came back empty' : 'carbon image could not be written')
  return { blob, filename: 'code.png' }
}

/** Each line of the code in pieces of one colour. Without a highlighter, or a language that it knows, all have the same. */
export function tokenizeLines40(code: string, language: string): Token[][] {
  const plain = () => code.split('\n').map((text) => (text ? [{ text, color: usualColor }] : []))
  const { highlighter } = libraries
  if (!highlighter?.getLanguage(language)) return plain()
  return safely(() => {
    const markup = highlighter.highlight(code, { language }).value
    const lines: Token[][] = [[]]
    // An HTML parser drops a line break that directly follows `<pre>`. The one put here is dropped
    // in place of the code's own, so code that begins with an empty line keeps it.
    collect(new DOMParser().parseFromString(`<pre>\n${markup}</pre>`, 'text/html').body, usualColor, lines)
    return lines
  }, plain())
}

/**
 * Goes through the markup in the order of the text and adds to the last of `lines`, which all
 * calls share. That is how a comment over several lines keeps its colour: each line break opens a
 * new line, while `color` stays that of the element around it.
 */
function collect(node: Node, color: string, lines: Token[][]): void {
  if (node instanceof Text) {
    for (const [at, text] of node.data.split('\n').entries()) {
      if (at > 0) lines.push([])
      if (text) lines.at(-1)!.push({ text, color })
    }
    return
  }
  const names = node instanceof Element ? Array.from(node.classList, (name) => name.replace(/^hljs-/, '')) : []
  // The first class with a colour decides. An element without one takes the colour of what
  // surrounds it.
  const own = names.map((name) => colors[name]).find(Boolean) ?? color
  for (const child of node.childNodes) collect(child, own, lines)
}

/** Breaks lines that are too wide: between pieces where it can, else within one. */
export function wrapLines40(lines: readonly Token[][], widthOf: (text: string) => number, most: number): Token[][] {
  return lines.flatMap((tokens) => {
    // Starting with one empty line lets a line without pieces come out as one line, not as none.
    const wrapped: Token[][] = [[]]
    let width = 0
    for (const { text, color } of tokens.flatMap((token) => fitting(token, widthOf, most))) {
      const more = widthOf(text)
      // The check for `width > 0` keeps a piece that is too wide by itself from leaving an empty
      // line before it.
      if (width + more > most && width > 0) {
        wrapped.push([])
        width = 0
      }
      wrapped.at(-1)!.push({ text, color })
      width += more
    }
    return wrapped
  })
}

function fitting({ text, color }: Token, widthOf: (text: string) => number, most: number): Token[] {
  const pieces: Token[] = []
  for (let rest = text; rest; ) {
    let piece = rest
    // Halving needs few measurements: 25 letters are tried, then 13, then 7. Rounding up keeps the
    // length at 1 or more, and a single letter is taken even if it is too wide, so the loop ends.
    while (piece.length > 1 && widthOf(piece) > most) piece = cut(piece, Math.ceil(piece.length / 2))
    pieces.push({ text: piece, color })
    rest = rest.slice(piece.length)
  }
  return pieces
}

function draw(code: readonly Token[][], language: string, most: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('canvas 2d is unavailable')
  // Must come before the measuring, since `measureText` goes by the current font.
  pen.font = line.font
  const widthOf = (text: string) => pen.measureText(text).width
  const lines = wrapLines40(code, widthOf, widest - 2 * edge.side)
  const widths = lines.map((tokens) => tokens.reduce((sum, { text }) => sum + widthOf(text), 0))
  // A longest line of 500 pixels gives 548 with both edges. Short code still gets 200, and
  // wrapping holds the text to 1200 − 48 = 1152.
  const width = Math.min(widest, Math.max(narrowest, Math.ceil(Math.max(...widths)) + 2 * edge.side))
  const height = edge.top + line.height * lines.length + edge.bottom
  // Twice as fine, so that it stays sharp on a phone and on paper.
  const scale = height > 8000 ? Math.min(1, most / height) : 2
  // Setting the size of a canvas resets its pen, the font included. So the scale is set after
  // this, and the font once more before the code is written.
  canvas.width = width * scale
  canvas.height = height * scale
  pen.scale(scale, scale)
  pen.fillStyle = '#1e2127'
  pen.fillRect(0, 0, width, height)
  for (const [at, color] of dots.entries()) {
    pen.fillStyle = color
    pen.beginPath()
    pen.arc(30 + 22 * at, 18, 6, 0, 2 * Math.PI)
    pen.fill()
  }
  if (language) {
    Object.assign(pen, { font: label.font, fillStyle: label.color, textAlign: 'right' })
    pen.fillText(language, width - edge.side, 22)
  }
  pen.fillStyle = '#282c34'
  pen.beginPath()
  pen.roundRect(0, edge.top - 8, width, height - edge.top + 8, 8)
  pen.fill()
  // The label may have left the pen aligned to the right. With the baseline on top, `edge.top` is
  // where the first line begins, 8 pixels below the panel's upper edge.
  Object.assign(pen, { font: line.font, textAlign: 'left', textBaseline: 'top' })
  for (const [at, tokens] of lines.entries()) {
    let place = edge.side
    for (const { text, color } of tokens) {
      pen.fillStyle = color
      pen.fillText(text, place, edge.top + line.height * at)
      place += widthOf(text)
    }
  }
  return canvas
}
