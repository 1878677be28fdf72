/** Runs in the page: what the row or card says that a control belongs to. Empty where it stands alone. */
export function around(control: Element): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to the user.
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? '').replace(/\s+/g, ' ').trim()
  const besides = (box: Element) => {
    const buttons = [control, ...Array.from(box.querySelectorAll('button, [role=button], select'))]
    return buttons.reduce((text, button) => text.replace(textOf(button), ''), textOf(box)).trim()
  }
  let box = control.parentElement
  while (box && !besides(box)) box = box.parentElement
  const text = box ? besides(box).replace(/\s+/g, ' ') : ''
  return text.length <= 300 ? text : ''
}
