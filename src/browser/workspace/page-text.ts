/*
 * Shows the page as words and controls, and passes on what is done with them. openPageText asks
 * for a snapshot, draws it and shows the sheet. A press or a submitted field becomes an action in
 * the page, after which the sheet is read and drawn anew, because the old element numbers and
 * positions may no longer fit. Errors end as a status line, and what was drawn before stays.
 */
import { actOnScreen, lvSetStatus102 } from '#browser/live/panel'
import { lvAct, tabOnScreen, whyOf } from '#browser/live/worker'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { byId, onPress } from '#kit/page'
import { cut } from '#rules/text'
import type { BrowserAct, PageElement, PageSnapshot } from '#rules/wire/live-view-routes'

const most = { text: 20_000, controls: 200 }

/**
 * The page in words, with its controls: for whoever hears it instead of seeing a picture, and for copying out of it.
 * What is pressed here is pressed in the page.
 */
export async function openPageText(): Promise<void> {
  const place = byId('bwText')
  // The handler on the element is the mark that it is wired. This function runs again after each
  // action, and a second submit listener would type the text twice.
  if (!place.onclick) wire(place)
  try {
    const { snapshot } = await actOnScreen({ action: 'snapshot' })
    paint(place, draw(snapshot))
    place.hidden = false
    place.classList.remove('hidden')
    // Only after the sheet is visible, as a hidden element can't take the focus. The tabindex of
    // -1 lets the heading take it from code.
    place.querySelector<HTMLElement>('h3')?.focus()
  } catch (error) {
    lvSetStatus102(`The page could not be read (${whyOf(error)}).`)
  }
}

/** True when it was there. */
export function closePageText(): boolean {
  const place = byId('bwText')
  if (place.hidden) return false
  place.hidden = true
  place.classList.add('hidden')
  return true
}

function wire(place: HTMLElement): void {
  place.onclick = () => undefined
  const act = async (body: Partial<BrowserAct>) => {
    try {
      await lvAct({ ...tabOnScreen(), ...body } as BrowserAct)
      // It may lead on to another page, and that one on to the next.
      await lvAct({ ...tabOnScreen(), action: 'waitready', timeoutMs: 3000 })
      // Catches its own errors, so a failed reading is reported as such and not as a failed
      // action.
      await openPageText()
    } catch (error) {
      lvSetStatus102(`That did not work (${whyOf(error)}).`)
    }
  }
  onPress(place, {
    'data-text-close': () => closePageText(),
    'data-text-press': (element, { textContent }) =>
      void act({ action: 'click', element: Number(element), elementText: textContent ?? '' }),
  })
  // Listens on the place and not on the forms, which are replaced with each drawing. Without
  // preventDefault the browser would submit the form and leave the app.
  place.addEventListener('submit', (event) => {
    event.preventDefault()
    const form = event.target as HTMLFormElement
    const text = String(new FormData(form).get('text') ?? '')
    void act({ action: 'type', text, x: Number(form.dataset.x), y: Number(form.dataset.y) })
  })
}

function draw({ title, url, text, headings, elements }: PageSnapshot): Markup {
  const lines = cut(text, most.text)
    .split('\n')
    .map((line) => (headings.includes(line.trim()) ? html`<h4>${line}</h4>` : html`<p>${line}</p>`))
  // Filtered before it is cut, so disabled elements don't use up the 200.
  const controls = elements.filter(({ interactable, disabled }) => interactable && !disabled).slice(0, most.controls)
  return html`<div class="bw-sheet-head">
      <button type="button" class="icon-button" title="Back to the picture" aria-label="Back to the picture" data-text-close>${icon('back')}</button>
      <h3 tabindex="-1" dir="auto">${title || url}</h3>
    </div>
    <div class="bw-words" dir="auto">${lines}</div>
    ${controls.length > 0 && html`<h4>Links, buttons and fields</h4><ul class="bw-controls">${controls.map((control) => html`<li>${drawControl(control)}</li>`)}</ul>`}`
}

/**
 * The empty choice at the end is for an input without a type, which is a text field in HTML. A
 * checkbox doesn't match and becomes a button.
 */
const writable = /^(?:text|search|email|url|tel|number|password|)$/

/**
 * Fields are addressed by their position, buttons and links by their number i. All writable types
 * but password are drawn as text, so the browser's own checks for email or number don't block the
 * submit.
 */
function drawControl({ i, tag, type = '', text, ariaLabel, placeholder, value, x, y }: PageElement): Markup {
  const name = ariaLabel || text || placeholder || (tag === 'a' ? 'Link' : 'Button')
  if (tag === 'textarea' || (tag === 'input' && writable.test(type)))
    return html`<form data-x="${x}" data-y="${y}"><label class="field">${ariaLabel || placeholder || text || 'Field'}<input class="input" name="text" type="${type === 'password' ? 'password' : 'text'}" value="${value}" dir="auto"></label><button type="submit" class="button">Type it</button></form>`
  return html`<button type="button" class="${tag === 'a' ? 'bw-link' : 'button'}" data-text-press="${i}">${name}</button>`
}
