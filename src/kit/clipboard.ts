/*
 * Puts text on the clipboard through the browser's clipboard interface, or by selecting it in a
 * field out of sight where that can't be used or refuses.
 */
import { withoutSilent } from '#rules/text'

/** Whether the text is on the clipboard now. */
export async function copyText(text?: string | null): Promise<boolean> {
  const seen = withoutSilent(text ?? '')
  try {
    if (!window.isSecureContext) return copyBySelection(seen)
    await navigator.clipboard.writeText(seen)
    return true
  } catch {
    return copyBySelection(seen)
  }
}

function copyBySelection(text: string): boolean {
  const before = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.style.cssText = 'position: fixed; left: -9999px'
  document.body.append(field)
  try {
    field.select()
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    field.remove()
    // Selecting the field can take the focus, so it goes back without scrolling the page.
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}
