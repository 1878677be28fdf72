import type { BrowserContext, Page } from 'playwright-core'
import { textOf } from '#rules/text'
import { inTime } from '../in-time'
import type { Unsaid } from './unsaid'

const keepers = new WeakMap<Page, Unsaid>()

/** What the user types into a field for passwords is nobody else's business, wherever it turns up afterwards. */
export async function watchSecrets(context: BrowserContext): Promise<void> {
  const name = 'vexoraSecret'
  await context.exposeBinding(name, ({ page }, field: unknown, secret: unknown) =>
    keepers.get(page)?.follow(textOf(field), textOf(secret)),
  )
  await context.addInitScript(keepSecrets, name)
}

export function followSecrets(page: Page, unsaid: Unsaid): void {
  keepers.set(page, unsaid)
}

/** A picture for others than the user shows dots where a page shows a password. */
export function withoutSecrets<Taken>(page: Page, take: () => Promise<Taken>): Promise<Taken> {
  const cover = async (isCovered: boolean) => {
    const frames = page.frames().map((frame) => inTime(frame.evaluate(coverSecrets, isCovered), 500))
    return (await Promise.all(frames)).includes(true)
  }
  return whileCovered(page, cover, take)
}

const taking = new Map<unknown, number>()
/** Several pictures may be taken of one page at once: it stays covered until the last one is there. `cover` tells whether there is anything to cover. */
export async function whileCovered<Taken>(
  page: unknown,
  cover: (isCovered: boolean) => Promise<boolean>,
  take: () => Promise<Taken>,
): Promise<Taken> {
  taking.set(page, (taking.get(page) ?? 0) + 1)
  let isShown = true
  try {
    isShown = await cover(true)
    return await take()
  } finally {
    const left = taking.get(page)! - 1
    if (left > 0) taking.set(page, left)
    else taking.delete(page)
    if (isShown && left === 0) await cover(false)
  }
}

/**
 * Runs in each page before its own scripts. A field is secret for good once it has been one for passwords: most pages have
 * a button that shows what stands there, by making another kind of field of it.
 */
export function keepSecrets(name: string): void {
  const page = globalThis as {
    vexoraSecrets?: Map<Element, string>
    vexoraNews?: WeakRef<Node>[]
  }
  const tell: ((key: string, text: string) => void) | undefined = Reflect.get(globalThis, name)
  const fields = new Map<Element, string>()
  page.vexoraSecrets = fields
  const keep = (field: Element) => {
    if (fields.has(field)) return
    fields.set(field, Math.random().toString(36).slice(2))
    page.vexoraNews?.push(new WeakRef(field))
  }
  const note = (event: Event) => {
    const field = event.composedPath()[0]
    if (!(field instanceof HTMLInputElement)) return
    if (field.type === 'password' || /(?:current|new)-password/.test(field.autocomplete)) keep(field)
    if (!fields.has(field)) return
    tell?.(fields.get(field)!, field.value)
    // A code often has a box for each of its signs. Together they are what is secret.
    const boxes = boxesAround(field)
    if (boxes.length > 2) tell?.(`${fields.get(boxes[0]!) ?? 'boxes'}-all`, boxes.map(({ value }) => value).join(''))
  }
  const boxesAround = (field: HTMLInputElement) => {
    const isBox = ({ value, maxLength }: HTMLInputElement) => value.length < 2 && (value !== '' || maxLength === 1)
    let around: Element | null = field.parentElement
    const boxesIn = () => Array.from(around?.querySelectorAll('input') ?? []).filter(isBox)
    for (let level = 0; level < 3 && around && boxesIn().length < 3; level += 1) around = around.parentElement
    return isBox(field) ? boxesIn() : []
  }
  for (const kind of ['input', 'change', 'focusin']) addEventListener(kind, note, true)
  new MutationObserver((changes) => {
    for (const { target, oldValue } of changes) if (oldValue === 'password') keep(target as Element)
  }).observe(document, { subtree: true, attributes: true, attributeFilter: ['type'], attributeOldValue: true })
}

/** For a picture that somebody else than the user looks at. */
export function coverSecrets(isCovered: boolean): boolean {
  const { vexoraSecrets: fields } = globalThis as { vexoraSecrets?: Map<HTMLElement, string> }
  const shown = [...(fields?.keys() ?? [])].filter((field) => (field as HTMLInputElement).type !== 'password')
  for (const { style } of shown) style.setProperty('-webkit-text-security', isCovered ? 'disc' : '', 'important')
  return shown.length > 0
}
