import { libraries, loadHighlighter76 } from '#files/libraries'
import { Markup, paint } from '#kit/markup'
import { Kept } from '#render/kept-markup'

/** Each change of a chat makes rows anew; their code is coloured once. */
const coloured = new Kept(6_000_000)

/** More at a time would hold up the page. */
const longestPiece = 8000
/** The beginning of code without a named language is compared with these. */
const usual = ['bash', 'css', 'java', 'javascript', 'json', 'php', 'python', 'sql', 'typescript', 'xml', 'yaml']
const beginning = 2000
/** Below this, what looks like a language is plain text. */
const leastLikeness = 8

/** Colours a code element in place, now or once the highlighter is there. Without it the code stays plain. */
export function highlightCode63(code: HTMLElement | null, language: string): void {
  if (!code) return
  const text = code.textContent
  const kept = coloured.get(`${language}\n${text}`)
  if (kept !== undefined) show(code, kept)
  else if (libraries.highlighter) void colour(code, language, text)
  else void loadHighlighter76().then(() => colour(code, language, text))
}

async function colour(code: HTMLElement, language: string, text: string): Promise<void> {
  const { highlighter } = libraries
  if (!highlighter) return
  const known = highlighter.getLanguage(language) ? language : language === 'code' && likelyLanguage(text)
  if (!known) return
  try {
    let markup = ''
    for (const { piece, gap } of inPieces(text)) {
      // Between two pieces the page gets its turn.
      if (markup) await new Promise((next) => setTimeout(next))
      markup += highlighter.highlight(piece, { language: known }).value + gap
    }
    show(code, coloured.set(`${language}\n${text}`, markup))
  } catch {
    // Plain code can be read too.
  }
}

function likelyLanguage(text: string): string | undefined {
  const { language, relevance } = libraries.highlighter!.highlightAuto(text.slice(0, beginning), usual)
  return relevance < leastLikeness ? undefined : language
}

function show(code: HTMLElement, markup: string): void {
  paint(code, Markup.trusted(markup))
}

/** Cut at the ends of lines where there are any, so that no word is torn. */
function* inPieces(text: string): Generator<{ piece: string; gap: '' | '\n' }> {
  let rest = text
  while (rest.length > longestPiece) {
    const end = rest.lastIndexOf('\n', longestPiece)
    const gap = end < longestPiece / 2 ? '' : '\n'
    yield { piece: rest.slice(0, gap ? end : longestPiece), gap }
    rest = rest.slice(gap ? end + 1 : longestPiece)
  }
  yield { piece: rest, gap: '' }
}
