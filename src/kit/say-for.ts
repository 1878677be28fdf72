/** A button that says how it went, and then is itself again. Its icon stays. */
export function sayFor(button: HTMLElement, words: string, time: number): void {
  const label = labelOf(button)
  const usual = button.dataset.usual ?? label.data
  button.dataset.usual = usual
  label.data = words
  setTimeout(() => {
    if (labelOf(button).data === words) setLabel(button, usual)
  }, time)
}

/** What the button says from now on. */
export function setLabel(button: HTMLElement, words: string): void {
  delete button.dataset.usual
  labelOf(button).data = words
}

function labelOf(button: HTMLElement): Text {
  const { lastChild } = button
  if (lastChild instanceof Text) return lastChild
  const label = new Text()
  button.append(label)
  return label
}
