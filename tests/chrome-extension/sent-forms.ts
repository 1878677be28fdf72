export const formText = (data: FormData): string =>
  new URLSearchParams(
    [...data].map(([name, value]) => [name, typeof value === 'string' ? value : value.name]),
  ).toString()

/** A new window would be a tab that the user hasn't given away. What goes into a part of the page Chrome stops. */
export function keepWithin(one: Element | null): void {
  const name = one instanceof HTMLFormElement ? 'target' : 'formtarget'
  const target = one?.getAttribute(name)
  const isWithin = !target || /^_(?:self|parent|top)$/.test(target) || document.getElementsByName(target).length > 0
  if (!isWithin) one!.setAttribute(name, '_self')
}

/** The form as it was when it was sent: the page may have emptied its fields since then. */
export function copyOf(from: HTMLFormElement | null, url: string, data: FormData): HTMLFormElement {
  const copy = document.createElement('form')
  const { target = '', enctype = '' } = from ?? {}
  Object.assign(copy, { method: 'post', action: url, target, hidden: true, ...(enctype && { enctype }) })
  for (const [name, value] of data) {
    const field = Object.assign(document.createElement('input'), { name })
    if (typeof value === 'string') field.value = value
    else {
      const files = new DataTransfer()
      files.items.add(value)
      Object.assign(field, { type: 'file', files: files.files })
    }
    copy.append(field)
  }
  document.body.append(copy)
  return copy
}
