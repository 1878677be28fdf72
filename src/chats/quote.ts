import { addToComposer, keepBrought } from '#chats/composer'
import { notify20 } from '#kit/notices'
import { Weakness17QuoteSelection } from '#render/quotes'

/** Puts what is selected into the composer, to be written about. False when there was nothing to quote. */
export function quoteSelection20(): boolean {
  const text = document.getSelection()?.toString().trim() || lastSelected()
  if (!text) notify20('action', 'Select some text in a message first, then tap Quote.')
  const quoted = text.replace(/^/gm, '> ')
  if (!text || !addToComposer(`${quoted}\n`)) return false
  keepBrought([quoted])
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
