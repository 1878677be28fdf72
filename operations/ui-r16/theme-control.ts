/*
 * Builds a colour field and a slider, and turns their two values into a small theme that can be
 * shown and then applied. Each input event runs `preview`, which keeps in `shown` the CSS it sent
 * and the answer that came back. `apply` compares that CSS with the present one and takes the
 * preview id from the answer, so it depends on a preview of the same values. Whoever places
 * `element` calls `destroy` to end the listening.
 */
import { html } from '#kit/markup'
import { setSlider } from '#kit/slider'
import { type Adapters, adapterOf } from '#operations/kit/adapters'
import { settled } from '#operations/kit/connection'
import { type Given, numberWithin } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { ask, changeOnceShown, inSteps, isRefused, refuse, text } from '#operations/ui-r16/frame'
import type { Theme } from '#operations/ui-r16/theme-files'
import { recordOf } from '#rules/record'

export interface ThemeValue {
  accent: string
  radius: number
}

export interface ThemeControl {
  element: HTMLElement
  getValue: () => ThemeValue
  preview: () => unknown
  apply: (confirmed: unknown) => unknown
  destroy: () => void
}

/** An accent colour and how round corners are. Each choice is shown at once, and holds when it is applied. */
export function createThemeAccentRadiusControlR16(
  adapters: Adapters | null | undefined,
  options?: Given<'accent' | 'radius'>,
): ThemeControl {
  const { accent, radius } = recordOf(options)
  // A colour input holds only the form with six digits, so "#07c" or "red" gives way to "#0077cc".
  const usual = typeof accent === 'string' && /^#[\da-f]{6}$/i.test(accent) ? accent : '#0077cc'
  const element = make(
    html`<section class="vui-r16-theme-control">
      <strong>Theme</strong>
      <label class="field">Accent colour <input type="color" aria-label="Accent colour" value="${usual}" /></label>
      <label class="field">Corner radius
        <input type="range" class="slider" aria-label="Corner radius" min="4" max="24" step="1"
          value="${Math.floor(numberWithin(radius, 4, 24, 12))}" /></label>
    </section>`,
  )
  // The order is that of the markup above: colour first, slider second. Swapping the labels there
  // would swap the values here.
  const [colour, corner] = element.querySelectorAll('input') as unknown as [HTMLInputElement, HTMLInputElement]
  const getValue = () => ({ accent: colour.value, radius: Number(corner.value) })
  const theme = (name: string): Theme => {
    const { accent, radius } = getValue()
    // This text also serves as the mark of what was shown. The name isn't in it, so "Preview" and
    // "Custom" match as long as colour and radius do.
    const css = `:root{--vexora-accent:${accent};--vexora-radius-3:${radius}px;}`
    return { name, ui: {}, terminal: {}, css }
  }

  /** What was shown last: an answer to an earlier choice no longer counts. */
  let shown: { theme: string; answer?: unknown } | null = null
  const preview = () => {
    const show = adapterOf(adapters, 'previewThemeTokenOverrides')
    if (!show) return refuse('MISSING', 'Theme preview is not connected.')
    const now: typeof shown = { theme: theme('').css }
    // Each call keeps its own `now`. A late answer to an earlier choice lands in an object that
    // `shown` no longer points to.
    shown = now
    return inSteps(function* () {
      const failed = refuse('ERROR', 'Theme preview could not be shown.')
      now.answer = yield settled(show([theme('Preview')]), failed)
      return now.answer
    })
  }
  const apply = (confirmed: unknown) => {
    const isShown = shown?.theme === theme('').css && !isRefused(shown.answer)
    const previewId = text(recordOf(shown?.answer).previewId, 160)
    const change = adapterOf(adapters, 'applyThemeTokenOverrides')
    const isConnected = change && adapterOf(adapters, 'verifyThemePreview')
    // `change!` below leans on this return: for a theme that was shown, confirmed and given an id,
    // a missing adapter has already ended the call.
    if (isShown && confirmed === true && previewId && !isConnected) {
      return refuse('MISSING', 'Theme changes are not connected.')
    }
    return changeOnceShown(
      'theme',
      { previewed: isShown, confirmed, previewId },
      () => ask(adapters, 'verifyThemePreview', previewId),
      () => change!([theme('Custom')], { previewId }),
    )
  }
  const onInput = () => {
    setSlider(corner)
    return preview()
  }
  setSlider(corner)
  element.addEventListener('input', onInput)
  return { element, getValue, preview, apply, destroy: () => element.removeEventListener('input', onInput) }
}
