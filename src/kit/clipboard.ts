/** Whether the text is on the clipboard now. */
export async function copyText(text?: string | null): Promise<boolean> {
  try {
    if (!window.isSecureContext) return copyBySelection(text ?? '')
    await navigator.clipboard.writeText(text ?? '')
    return true
  } catch {
    return copyBySelection(text ?? '')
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
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}
