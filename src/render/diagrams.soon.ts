import { libraries, loadDiagramRenderer68 } from '#files/libraries'
import { Markup, paint } from '#kit/markup'
import { harmlessDrawing } from '#render/harmless-drawing'
import { Kept } from '#render/kept-markup'

/** Each change of a chat makes rows anew; a diagram is drawn once for each look of the page. */
const drawn = new Kept(4_000_000)

const margin = 16
const widest = 736

/** Draws the diagram in place of what the block holds. Without the library, or with a mistake in it, the source stays. */
export function renderMermaid68(block: HTMLElement | null, source: string): void {
  if (!block || !source) return
  const theme = document.documentElement.dataset.theme ? 'redux' : 'redux-dark'
  // On a phone, what runs from left to right turns down where it wouldn't fit.
  const isCalendar = /^\s*gantt\b/m.test(source)
  const availableWidth = isCalendar ? widest : Math.min(window.innerWidth - 2 * margin, widest)
  const key = `${theme} ${availableWidth}\n${source}`
  const kept = drawn.get(key)
  if (kept) show(block, kept)
  else void draw(block, source, { theme, availableWidth }, key)
}

interface Look {
  theme: 'redux' | 'redux-dark'
  availableWidth: number
}

/** What is left out of a drawing, or drawn in the colour of its ground, would be handed on with its source. */
export const hidesWords = (source: string): boolean => hides.test(source)
const hides =
  /^\s*(?:style|classDef|linkStyle)\b[^\n]*(?:display\s*:\s*none|visibility\s*:\s*[hc]|(?<!-)opacity\s*:\s*0?(?:\.[0-2]\d*)?(?![\d.])|font-size\s*:\s*[0-4](?![\d])|\b(?:transform|clip[\w-]*|filter)\s*:)|themeCSS|fill:\s*(#?\w+)(?=[,;\s])[^\n]*\bcolor:\s*\1(?!\w)|\bcolor:\s*(#?\w+)(?=[,;\s])[^\n]*fill:\s*\2(?!\w)/im

async function draw(block: HTMLElement, source: string, look: Look, key: string): Promise<void> {
  if (hidesWords(source)) return
  const { theme, availableWidth } = look
  if (!libraries.diagrams && !(await loadDiagramRenderer68())) return
  const id = `mm68_${Math.floor(Math.random() * 1e9).toString(36)}`
  const render = (text: string) =>
    libraries.diagrams!.render(id, text, {
      availableWidth,
      config: {
        theme,
        securityLevel: 'strict',
        startOnLoad: false,
        fontFamily: 'Inter Variable, Inter fallback',
        gantt: { axisFormat: '%-d %b' },
      },
    })
  try {
    const { svg, width } = await render(source).catch(() => render(withQuotes(source)))
    const safe = harmlessDrawing(svg).replace('style="', `style="--width:${Math.ceil(width)}px;`)
    if (safe) show(block, drawn.set(key, safe))
  } catch {
    // The source can be read too.
  }
}

/** Models forget the quotes around words with a bracket, as in "A[Start (now)]". */
export function withQuotes(source: string): string {
  return source.replace(/([[{|])(?![[({/\\"])([^[\]{}|"\n]*[()][^[\]{}|"\n]*)([\]}|])/g, '$1"$2"$3')
}

function show(block: HTMLElement, svg: string): void {
  paint(block, Markup.trusted(svg))
}
