import { composerField } from '#chats/writing/composer'
import { type Markup, paint } from '#kit/markup'
import { findId, onPress } from '#kit/page'

/** A line of its own between the conversation and the composer's box. Without content it goes. */
export function showComposerLine(
  id: string,
  name: string,
  content: Markup | null,
  presses: Parameters<typeof onPress>[1],
): HTMLElement | null {
  const field = composerField()
  const shown = findId(id)
  if (!content) shown?.remove()
  if (!content || !field) return null
  const line = shown ?? Object.assign(document.createElement('div'), { id, className: name })
  if (!shown) {
    ;(field.closest('.input-box') ?? field).before(line)
    onPress(line, presses)
  }
  paint(line, content)
  return line
}
