/*
 * Builds small status elements from loosely typed options. Options are read through `recordOf`,
 * wording is trimmed and limited by `text`, and `make` turns the markup into an element that the
 * caller still has to put into the page. Listeners are added after that, because the markup holds
 * none. Most results are finished once returned; the progress bar also hands out functions that
 * share its current value.
 */
import { html } from '#kit/markup'
import { adapterOf } from '#operations/kit/adapters'
import { type Given, numberWithin } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { text } from '#operations/ui-r16/frame'
import { recordOf } from '#rules/record'

/** Short pieces that tell how things stand. */

export function createShimmerTextR16(value?: unknown, options?: Given<'text'>): HTMLElement {
  // The first wording that isn't blank wins: the value itself, then the option, then "Loading".
  const words = text(value, 160) || text(recordOf(options).text, 160, 'Loading')
  return make(html`<span class="vui-r16-shimmer" role="status" aria-live="polite" aria-busy="true">${words}</span>`)
}

/** Grey lines in the place of a text that is still to come. */
export function createSkeletonR16(options?: Given<'lines' | 'height'>): HTMLElement {
  const { lines, height } = recordOf(options)
  // Rounded down after the range is applied; since 1 and 12 are whole, the result stays between
  // them, and 4.7 gives 4 lines.
  const count = Math.floor(numberWithin(lines, 1, 12, 3))
  const skeleton = make(
    html`<div class="vui-r16-skeleton" aria-hidden="true">
      ${Array.from({ length: count }, () => html`<span class="vui-r16-skeleton-line"></span>`)}
    </div>`,
  )
  // Set through the style object rather than written into the markup, so that the browser ignores
  // a value that is no valid height.
  for (const line of skeleton.children as HTMLCollectionOf<HTMLElement>) line.style.height = text(height, 16, '12px')
  return skeleton
}

export function createEmptyStateR16(options?: Given<'icon' | 'title' | 'description' | 'action'>): HTMLElement {
  const { icon, title, description, action } = recordOf(options)
  // Looked up once, before drawing: the button is there exactly when there is a handler, which the
  // `!` further down relies on.
  const act = adapterOf(action, 'onClick')
  const state = make(
    html`<section class="vui-r16-empty-state empty" role="status">
      ${text(icon, 8) && html`<span class="vui-r16-empty-icon" aria-hidden="true">${text(icon, 8)}</span>`}
      <h3>${text(title, 120, 'Nothing here yet')}</h3>
      ${text(description) && html`<p>${text(description)}</p>`}
      ${act && html`<button type="button" class="button">${text(recordOf(action).label, 80, 'Continue')}</button>`}
    </section>`,
  )
  if (act) state.querySelector('button')!.addEventListener('click', (event) => act(event))
  return state
}

const tones = ['neutral', 'success', 'warning', 'danger'] as const

export function createBadgeR16(label: unknown, options?: Given<'tone'>): HTMLElement {
  // Taken from the list rather than from the caller, so an unknown tone gives undefined and the
  // badge gets no data-tone.
  const tone = tones.find((one) => one === recordOf(options).tone)
  return make(html`<span class="vui-r16-badge tag"${tone && html` data-tone="${tone}"`}>${text(label, 80)}</span>`)
}

export function createBannerR16(
  options?: Given<'tone' | 'title' | 'message' | 'dismissible' | 'onDismiss'>,
): HTMLElement {
  const { tone: wanted, title, message, dismissible } = recordOf(options)
  // A banner has no neutral look: "neutral", like an unknown or missing tone, becomes "info". Only
  // "danger" gets the role "alert"; the others wait their turn as "status".
  const tone = tones.find((one) => one === wanted && one !== 'neutral') ?? 'info'
  const banner = make(
    html`<aside class="vui-r16-banner vui-r16-banner-${tone} banner" role="${tone === 'danger' ? 'alert' : 'status'}">
      <strong>${text(title, 120)}</strong>
      ${text(message, 600) && html`<span>${text(message, 600)}</span>`}
      ${Boolean(dismissible) && html`<button type="button" class="button" aria-label="Dismiss message">Dismiss</button>`}
    </aside>`,
  )
  // Without `dismissible` there is no button, hence the `?.`. The banner goes before the caller is
  // told, so it is gone even if `onDismiss` throws.
  banner.querySelector('button')?.addEventListener('click', () => {
    banner.remove()
    adapterOf(options, 'onDismiss')?.()
  })
  return banner
}

export interface ProgressBar {
  element: HTMLElement
  setValue: (value: unknown) => void
  getValue: () => number
}

export function createProgressBarR16(value?: unknown, options?: Given<'max' | 'label'>): ProgressBar {
  const { max, label } = recordOf(options)
  // At least 1, so that the division for the width can't be by zero.
  const most = numberWithin(max, 1, Number.MAX_VALUE, 100)
  const element = make(
    html`<div class="vui-r16-progress" role="progressbar" aria-valuemin="0" aria-valuemax="${most}"
      aria-label="${text(label, 100, 'Progress')}"><span class="vui-r16-progress-fill"></span></div>`,
  )
  let done = 0
  const setValue = (given: unknown) => {
    // Anything that is no usable number counts as 0. With a maximum of 40, a value of 10 sets
    // aria-valuenow to 10 and the width to 25%.
    done = numberWithin(given, 0, most, 0)
    element.setAttribute('aria-valuenow', String(done))
    element.querySelector('span')!.style.width = `${Math.round((100 * done) / most)}%`
  }
  setValue(value)
  return { element, setValue, getValue: () => done }
}

/** "Ctrl + K", read aloud as "Ctrl plus K". */
export function createKbdR16(keys: unknown, options?: Given<'label'>): HTMLElement {
  // Takes one key or a list of them: "Esc" and ["Esc"] give the same result.
  const names = [keys].flat().map((key) => text(key))
  const label = text(recordOf(options).label, 100) || text(names.join(' plus '), 100)
  const shown = names
    .slice(0, 8)
    .map((name) => text(name, 24))
    .filter(Boolean)
    .join(' + ')
  return make(html`<kbd class="vui-r16-kbd" role="img" aria-label="${label}">${shown}</kbd>`)
}

/** For those who listen, and for nobody else. */
export function createVisuallyHiddenR16(value: unknown, options?: Given<'focusable'>): HTMLElement {
  const tabindex = Boolean(recordOf(options).focusable) && html` tabindex="0"`
  return make(html`<span class="vui-r16-visually-hidden visually-hidden"${tabindex}>${text(value)}</span>`)
}
