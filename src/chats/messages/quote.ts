import { addToComposer } from '#chats/writing/composer'
import { guard } from '#core/guard'
import { notify20 } from '#kit/notices'

/** Puts what is selected into the composer, to be written about. False when there was nothing to quote. */
export function quoteSelection20(): boolean {
  const text = document.getSelection()?.toString().trim() || lastSelected()
  if (!text) notify20('action', 'Select some text in a message first, then tap Quote.')
  const quoted = text.replace(/^/gm, '> ')
  if (!text || !addToComposer(`${quoted}\n`, { pasted: [quoted] })) return false
  Weakness17QuoteSelection.clear()
  return true
}

/** The press itself, or a repaint, may have taken the selection away. */
function lastSelected(): string {
  const { text = '', messageId = '' } = Weakness17QuoteSelection.getCached() ?? {}
  if (!messageId || document.querySelector(`.message[data-msg-id74="${CSS.escape(messageId)}"]`)) return text
  Weakness17QuoteSelection.clear()
  return ''
}

export interface QuotedText {
  text: string
  /** Of the message in which it was selected. */
  messageId: string
  range: Range | null
  capturedAt: number
}

export interface QuoteOptions {
  document?: Document
  /** What counts as the row of a message. */
  messageSelector?: string
  notify?: (type: string, text: string) => void
  onQuote?: (text: string, messageId: string, range: Range | null) => void
}

export interface QuoteSelection {
  /** Listens to an element or the whole document. The answer ends that. */
  bind(root: EventTarget): () => void
  capture(): QuotedText | null
  quote(): boolean
  clear(): void
  getCached(): QuotedText | null
}

/**
 * Remembers what was last selected in a message. The selection itself is often gone when it's to be quoted: a tap on the
 * button can end it, and so does a row that is made anew.
 */
export function createQuoteSelection(options: QuoteOptions = {}): QuoteSelection {
  const { document: page = globalThis.document, messageSelector = '.message[data-msg-id74]', notify, onQuote } = options
  let cached: QuotedText | null = null

  const capture = () => {
    const selection = page.getSelection()
    // Its text costs a layout of the page, and a caret moves with each letter that is written anywhere.
    if (selection?.type !== 'Range') return cached
    const text = selection?.toString().trim()
    if (!selection?.rangeCount || !text) return cached
    const range = selection.getRangeAt(0)
    const rowOf = (node: Node | null) =>
      (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>(messageSelector)
    const row = rowOf(range.commonAncestorContainer) ?? rowOf(selection.anchorNode)
    const messageId = row?.dataset.msgId74 ?? ''
    // Text selected elsewhere is what the user means now, so the older one must not be quoted in its place.
    cached = row ? { text, messageId, range: range.cloneRange(), capturedAt: Date.now() } : null
    return cached
  }
  const tryToCapture = () => guard('Remembering a selection', capture, cached)

  return {
    bind(root) {
      if (!page || typeof root?.addEventListener !== 'function') {
        throw new Error('document and a DOM root are required.')
      }
      const listening = new AbortController()
      const { signal } = listening
      const follow = ({ target }: Event) => {
        // Each letter that is typed into a field moves the selection there, and to look at it has the page laid out.
        if (target === page) tryToCapture()
      }
      page.addEventListener('selectionchange', follow, { signal })
      for (const type of ['pointerup', 'mouseup']) root.addEventListener(type, tryToCapture, { signal, capture: true })
      return () => listening.abort()
    },
    capture: tryToCapture,
    quote() {
      const quoted = tryToCapture()
      if (!quoted) notify?.('action', 'Select some text in a message first, then tap Quote.')
      if (!quoted || !onQuote) return false
      const insert = () => {
        onQuote(quoted.text, quoted.messageId, quoted.range)
        return true
      }
      return guard('Quoting a selection', insert, false)
    },
    clear() {
      cached = null
    },
    getCached: () => cached && { ...cached },
  }
}

const ofPage = createQuoteSelection()
ofPage.bind(document)

/** The one of the whole page. */
export const Weakness17QuoteSelection: Pick<QuoteSelection, 'getCached' | 'clear' | 'capture'> & {
  createQuoteSelection: typeof createQuoteSelection
} = { createQuoteSelection, getCached: ofPage.getCached, clear: ofPage.clear, capture: ofPage.capture }
