import { keptOf } from '#chats/others-words'
import { findId } from '#kit/page'

// The box in which the user writes. Nobody else looks it up.

export function composerField(): HTMLTextAreaElement | null {
  return findId<HTMLTextAreaElement>('promptInput')
}

/** As it would be sent. */
export function typedText(): string {
  return composerField()?.value.trim() ?? ''
}

/** As if the user had typed it: the box grows, the draft is kept, and the next letter goes on from there. */
export function writeInComposer(text: string): void {
  const field = composerField()
  if (!field) return
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  field.focus()
}

/** Only what differs from there on is written, so the cursor of somebody who corrects an earlier word stays where it is. */
export function changeComposerEnd(text: string): void {
  const field = composerField()
  if (!field) return
  const { value, selectionEnd } = field
  let same = 0
  while (same < value.length && value[same] === text[same]) same += 1
  field.setRangeText(text.slice(same), same, value.length, selectionEnd === value.length ? 'end' : 'preserve')
  field.dispatchEvent(new Event('input', { bubbles: true }))
  if (selectionEnd === value.length) field.scrollTop = field.scrollHeight
}

/** Long passages that came into the box from elsewhere, so that others may have written them. */
const brought: string[] = []
const mostBrought = 20

export function noteBrought(text: string): void {
  const passage = text.replaceAll('\r', '').trim()
  const isProse = passage.split(/\s+/).length >= 8 || (passage.match(/\p{Lo}/gu)?.length ?? 0) >= 20
  if (isProse) brought.push(passage)
  if (brought.length > mostBrought) brought.shift()
}

/** What a message has kept of them, and of those that it held `before` it was changed. */
export function broughtIn(message: string, before: readonly string[] = []): string[] {
  return keptOf([...before, ...brought], message)
}

/** Below what stands there already. False when there is nowhere to write. */
export function addToComposer(text: string, between = '\n'): boolean {
  const field = composerField()
  if (!field) return false
  writeInComposer(field.value ? `${field.value}${between}${text}` : text)
  return true
}

export function focusComposer(options?: FocusOptions): void {
  composerField()?.focus(options)
}
