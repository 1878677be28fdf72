/** Runs in the page: what the row or card says that a control belongs to. Empty where it stands alone. */
export function around(control: Element): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to the user.
  const textOf = (element: Element) => ((element as HTMLElement).innerText ?? '').replace(/\s+/g, ' ').trim()
  const besides = (box: Element, others = 'button, [role=button], select') => {
    const controls = [control, ...Array.from(box.querySelectorAll(others))]
    const text = controls.reduce((text, one) => text.replace(textOf(one), ''), textOf(box))
    return text.replace(/\s+/g, ' ').trim()
  }
  const label = textOf(control)
  // A whole page with thousands of links is no row, and takes long to look through.
  const isInRow = (box: Element) =>
    textOf(box).length < 3000 &&
    Array.from(box.querySelectorAll(control.tagName)).filter((one) => textOf(one) === label).length < 2
  let box = control.parentElement
  while (box && !besides(box)) box = box.parentElement
  if (!box) return ''
  // Where only links stand beside it, the cell before may say what all of them are for.
  let row: Element | null = box
  while (row && isInRow(row) && !besides(row, 'a, button, [role=button], select')) row = row.parentElement
  const texts = [row && isInRow(row) ? besides(row) : '', besides(box)]
  return texts.find((text) => text && text.length <= 300) ?? ''
}

/** Runs in the page: whether a control is made to show a part of the site, by the place that it has there. */
export function isGuide(control: Element): boolean {
  const places = 'nav, [role=navigation], [role=menubar], [role=tablist], body > header, summary'
  return control.closest(places) !== null || control.matches('[aria-expanded], [aria-controls], [role=tab]')
}
