import { guard } from '#core/guard'
import { shows } from '#core/shows'
import { icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { renew, settleField } from '#kit/renew'
import { type ScreenRow, type ScreenView, settingNamed } from '#kit/settings-table'
import { putUnsavedBack } from '#kit/unsaved-fields'

/** The files of the screens that have been opened. */
const views = new Map<string, ScreenView>()

/** What each was last drawn from. */
const drawn = new WeakMap<Element, string>()

// Whatever has changed, somebody may be looking at it.
shows(() => {
  for (const id of views.keys()) draw(id)
})

/** With `anew`, also what a press has changed by hand becomes what is drawn. */
function draw(id: string, { anew = false } = {}): void {
  const view = views.get(id)
  const body = bodyOf(id)
  if (!view || !body || !isScreenShown(id)) return
  const content = [view.draw()].flat()
  const text = content.join('')
  if (anew || drawn.get(body) !== text) renew(body, content)
  drawn.set(body, text)
  putUnsavedBack(body)
  if (view.title) nameScreen(body.parentElement!, view.title())
}

/** On a desk the name stands in the window around it. */
function nameScreen(screen: HTMLElement, title: string): void {
  const headings = [screen.querySelector('.screen-head h1'), screen.closest('.sd-main')?.querySelector('.sd-head h2')]
  for (const heading of headings) if (heading && heading.textContent !== title) heading.textContent = title
}

/** Open by itself, or in the window of a desk. What ticks or comes late asks this before it draws. */
export function isScreenShown(id: string): boolean {
  return findId(id)?.classList.contains('open') ?? false
}

/** The element of a screen, made when it is first opened. */
export function screenElement(screen: ScreenRow): HTMLElement {
  const present = findId(screen.id)
  if (present) return present
  const { titleId = `${screen.id}-title`, bodyId } = screen
  const holder = document.createElement('template')
  paint(
    holder,
    html`<section id="${screen.id}" class="screen subscreen76" role="dialog" aria-labelledby="${titleId}" aria-hidden="true" tabindex="-1">
      <div class="screen-head">
        <button type="button" id="${screen.back ?? `${screen.id}-back`}" class="icon-button" data-screen-back title="Back" aria-label="Back to settings">${icon('back')}</button>
        <h1 id="${titleId}">${screen.title}</h1>
      </div>
      <div ${bodyId && html`id="${bodyId}"`} class="screen-body"></div>
    </section>`,
  )
  const element = holder.content.firstElementChild as HTMLElement
  document.body.append(element)
  return element
}

/** Its content, once its file is there. Whoever shows it has made it visible before. */
export async function fillScreen({ id, load }: ScreenRow): Promise<void> {
  const view = views.get(id) ?? (await load().catch(() => null))
  const body = bodyOf(id)
  if (!body) return
  if (!view)
    return paint(
      body,
      html`<p class="empty">This part could not be loaded. Check your connection, then open it again.</p>`,
    )
  listen(id, body, view)
  views.set(id, view)
  draw(id)
  if (isScreenShown(id)) await view.opened?.(body)
}

/** True when something within the screen was open, and is closed now. */
export function stepBack(id: string): boolean {
  return guard('Going back in a screen', () => views.get(id)?.back?.(), false) ?? false
}

export function leaveScreen(id: string): void {
  guard('Leaving a screen', () => views.get(id)?.closed?.(), undefined)
}

function bodyOf(id: string): HTMLElement | null {
  return findId(id)?.querySelector<HTMLElement>('.screen-body') ?? null
}

const listening = new WeakSet<HTMLElement>()

function listen(id: string, body: HTMLElement, { presses = {}, changes = {}, inputs = {} }: ScreenView): void {
  if (listening.has(body)) return
  listening.add(body)
  body.addEventListener('click', (event) => {
    const button = (event.target as Element).closest<HTMLElement>('[data-press]')
    const act = button && presses[button.dataset.press!]
    if (act) void thenPaint(id, () => act(button.dataset.id ?? '', button))
  })
  body.addEventListener('submit', (event) => {
    event.preventDefault()
    const form = event.target as HTMLFormElement
    leadToEmpty(form)
    const act = presses[form.dataset.submit ?? '']
    if (act) void thenPaint(id, () => act(form.dataset.id ?? '', form))
  })
  body.addEventListener('input', ({ target }) => {
    const field = target as HTMLInputElement
    const act = inputs[field.name]
    if (act) void thenPaint(id, () => act(field.value, field))
  })
  body.addEventListener('change', async ({ target }) => {
    const field = target as HTMLInputElement
    const act = changes[field.name]
    if (!act) return
    const isTick = field.type === 'checkbox'
    await thenPaint(id, () => act(isTick && !field.checked ? '' : field.value, field))
    // What was refused or corrected shows.
    settleField(field)
  })
}

/** Where one line is all there is to write, whoever presses its button without it is shown where to begin. */
function leadToEmpty(form: HTMLFormElement): void {
  const fields = form.querySelectorAll<HTMLInputElement>('input, select, textarea')
  if (fields.length === 1 && !fields[0]!.value.trim()) fields[0]!.focus()
}

async function thenPaint(id: string, act: () => unknown): Promise<void> {
  await guard(`An action of "${settingNamed(id)?.title}"`, async () => void (await act()), undefined)
  draw(id, { anew: true })
}
