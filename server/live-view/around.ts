/** Runs in the page: the row or card that a control belongs to, as it reads. Empty where it stands alone. */
export function around(control: Element): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to the user.
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? '').replace(/\s+/g, ' ').trim()
  const label = textOf(control)
  let box: Element | null = control
  while (box && textOf(box) === label) box = box.parentElement
  const text = box ? textOf(box) : ''
  return text.length <= 300 ? text : ''
}
