import { findId } from '#kit/page'

type Field = HTMLInputElement | HTMLTextAreaElement

/** The form of that record, if it's the one on the screen. */
export function formFor(formId: string, recordId: string | null): HTMLElement | null {
  const form = findId(formId)
  return form?.dataset.id === recordId ? form : null
}

const fieldsOf = (form: HTMLElement | null): Field[] =>
  Array.from(form?.querySelectorAll<Field>('input[name], textarea[name]') ?? [])

/**
 * What a form is to show while another tab or a chat may change the record: fields that are being written stay as they
 * were drawn, so that no letter is lost, and the others show what is stored.
 */
export function keptAsDrawn<T extends object>(form: HTMLElement | null, stored: T): T {
  const drawn = fieldsOf(form)
    .filter(({ name, value, defaultValue }) => {
      const now = (stored as Record<string, unknown>)[name]
      return name in stored && value !== defaultValue && value.trim() !== now
    })
    .map(({ name, defaultValue }) => [name, defaultValue])
  return { ...stored, ...Object.fromEntries(drawn) }
}

/** What a field comes to: where both its writer and somebody else have changed the text, it holds what either wrote. */
export function writtenIn(form: HTMLElement, name: string, stored: string): string {
  const field = fieldsOf(form).find((one) => one.name === name)
  if (!field) return stored
  const [drawn, typed] = [field.defaultValue.trim(), field.value.trim()]
  if (typed === drawn || typed === stored.trim()) return stored
  if (stored.trim() === drawn || field instanceof HTMLInputElement) return typed
  const added = stored.startsWith(drawn) ? stored.slice(drawn.length).trim() : stored
  return [typed, added].filter(Boolean).join('\n')
}

export function isWriting(form: HTMLElement | null): boolean {
  return fieldsOf(form).some(({ value, defaultValue }) => value.trim() !== defaultValue.trim())
}

/** What was written has been taken: from now on the fields follow what is stored. */
export function taken(form: HTMLElement | null): void {
  for (const field of fieldsOf(form)) field.defaultValue = field.value
}
