import type { PageElement } from '#rules/wire/live-view-routes'

type Told = Omit<PageElement, 'i' | 'interactable' | 'disabled'> & { disabled?: boolean | undefined }

/** A control as its page tells of it, in either browser. What is empty there says nothing. `left` and `top` are those of the frame that it stands in. */
export function elementOf(told: Told, left = 0, top = 0): Omit<PageElement, 'i'> {
  const { tag, text, x, y, w, h, disabled = false } = told
  const { type, role, ariaLabel, placeholder, href, value, form, looks, count, fill } = told
  const more = { type, role, ariaLabel, placeholder, href, value, form, looks, count, fill }
  return {
    ...{ tag, text, ...Object.fromEntries(Object.entries(more).filter(([, said]) => said)) },
    ...{ x: Math.round(x + left), y: Math.round(y + top), w, h },
    interactable: !disabled && (type === 'file' || (w > 0 && h > 0)),
    ...(disabled && { disabled }),
  }
}
