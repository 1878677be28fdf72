/*
 * Builds form controls as plain elements with small objects around them that read and set their
 * values. Options come from outside, so they are read through `recordOf`, `text` and the number
 * helpers, which bound or replace what doesn't fit, before they reach the markup. Simple inputs
 * keep their value in the DOM; the tag input and the segmented control keep it in a variable and
 * draw their parts from it again after a change. What the user does goes to `onChange`, which is
 * looked up in the options at that moment. Where a control has `destroy`, it ends the listeners
 * bound to the signal from `listening`, but leaves the element in the page.
 */
import { walkInRing } from '#kit/arrows'
import { html } from '#kit/markup'
import { isComposing, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { setSlider } from '#kit/slider'
import { adapterOf } from '#operations/kit/adapters'
import { type Given, numberFrom, numberWithin } from '#operations/kit/read'
import { make } from '#operations/ui-r16/elements'
import { text } from '#operations/ui-r16/frame'
import { type DateRange, rangeOf } from '#operations/ui-r16/lists'
import { isRecord, listOf, recordOf } from '#rules/record'

/** What one fills in or chooses. `setValue` tells nobody: whoever calls it knows. */

interface Control<Value> {
  element: HTMLElement
  input: HTMLInputElement
  getValue: () => Value
  /**
   * Takes anything and makes it fit, or ignores it, as each control sees fit.
   */
  setValue: (value: unknown) => void
}

/**
 * Ten characters are the length of a date such as 2026-06-10, the form in which a date input takes
 * its value.
 */
const day = (value: unknown): string => text(value, 10)

/**
 * Bounds that come out empty are left off altogether. Without a label the input is named "Date" by
 * an attribute, so that it is never nameless to a screen reader.
 */
function dateField(label: string, value: unknown, { min, max, required }: Record<string, unknown>) {
  const bounds = [day(min) && html` min="${day(min)}"`, day(max) && html` max="${day(max)}"`]
  const name = label ? html`<span>${label}</span>` : null
  const needed = Boolean(required) && html` required`
  return html`<label class="field">${name}
    <input type="date" class="input" value="${day(value)}"${bounds}${needed}${!label && html` aria-label="Date"`} />
  </label>`
}

type DateOptions = Given<'label' | 'value' | 'min' | 'max' | 'required' | 'onChange'>

export function createDatePickerR16(options?: DateOptions): Control<string> & { destroy: () => void } {
  const given = recordOf(options)
  const element = make(dateField(text(given.label, 100), given.value, given))
  element.classList.add('vui-r16-date-picker')
  const input = element.querySelector('input')!
  const { signal, destroy } = listening()
  input.addEventListener('change', () => adapterOf(options, 'onChange')?.(input.value), { signal })
  // Setting `value` from code fires no change event, so `onChange` isn't called.
  const setValue = (value: unknown) => {
    input.value = day(value)
  }
  return { element, input, getValue: () => input.value, setValue, destroy }
}

/**
 * One controller for all listeners of a control: aborting it removes every one that was given the
 * signal. Calling `destroy` again does no harm.
 */
function listening(): { signal: AbortSignal; destroy: () => void } {
  const controller = new AbortController()
  return { signal: controller.signal, destroy: () => controller.abort() }
}

export interface DateRangePicker {
  element: HTMLElement
  start: HTMLInputElement
  end: HTMLInputElement
  getValue: () => DateRange
  destroy: () => void
}

type RangeOptions = Given<'startLabel' | 'endLabel' | 'start' | 'end' | 'min' | 'max' | 'onChange'>

export function createDateRangePickerR16(options?: RangeOptions): DateRangePicker {
  const { startLabel, endLabel, ...given } = recordOf(options)
  // `required` isn't handed on, so either end of the range may be left empty.
  const bounds = { min: given.min, max: given.max }
  const element = make(
    html`<div class="vui-r16-date-range">
      ${dateField(text(startLabel, 60, 'From'), given.start, bounds)}
      ${dateField(text(endLabel, 60, 'To'), given.end, bounds)}
    </div>`,
  )
  // In the order of the markup: the first input is the start. Swapping the fields above would swap
  // the two ends.
  const [start, end] = element.querySelectorAll('input') as unknown as [HTMLInputElement, HTMLInputElement]
  const getValue = () => rangeOf(start.value, end.value)
  const { signal, destroy } = listening()
  // The event bubbles, so one listener on the wrapper hears both inputs; a new start can make the
  // end wrong as well.
  element.addEventListener(
    'change',
    () => {
      const range = getValue()
      // The empty string is what clears the browser's error. Without it the end field would stay
      // invalid after the range was put right.
      end.setCustomValidity(range.valid ? '' : 'The end date must be on or after the start date.')
      end.setAttribute('aria-invalid', String(!range.valid))
      // A wrong range is told too; the receiver has to look at its `valid`.
      adapterOf(options, 'onChange')?.(range)
    },
    { signal },
  )
  return { element, start, end, getValue, destroy }
}

export interface TagInput extends Control<string[]> {
  add: (tag: unknown) => boolean
  destroy: () => void
}

type TagOptions = Given<'maxTags' | 'placeholder' | 'label' | 'value' | 'onChange'>

export function createTagInputR16(options?: TagOptions): TagInput {
  const { maxTags, placeholder, label, value } = recordOf(options)
  // Rounded down, so 2.5 means two tags.
  const most = Math.floor(numberWithin(maxTags, 1, 100, 30))
  const element = make(
    html`<div class="vui-r16-tag-input">
      <div class="vui-r16-tag-list"></div>
      <input type="text" class="input" placeholder="${text(placeholder, 80, 'Add a tag')}"
        aria-label="${text(label, 100, 'Tags')}" />
    </div>`,
  )
  const list = element.querySelector('div')!
  const input = element.querySelector('input')!
  let tags: string[] = []

  // Draws the tags anew and tells `onChange`. The array is replaced and never altered in place,
  // and receivers get a copy, so nobody outside can change what is held here.
  const change = (next: string[]) => {
    tags = next
    renew(
      list,
      tags.map(
        (tag, place) =>
          html`<span class="vui-r16-tag tag" data-key="${tag}">${tag}
            <button type="button" data-tag="${place}" aria-label="Remove ${tag}">×</button></span>`,
      ),
    )
    adapterOf(options, 'onChange')?.([...tags])
  }
  // Says whether the tag was taken. Blank ones, those already there in any case of letters, and
  // any beyond the limit are refused without a call to `onChange`.
  const add = (given: unknown) => {
    const tag = text(given, 80)
    const isThere = tags.some((one) => one.toLowerCase() === tag.toLowerCase())
    if (!tag || isThere || tags.length >= most) return false
    change([...tags, tag])
    return true
  }
  // The list is cut before the tags are checked, so refused ones use up places too: with a limit
  // of 2, 'a', 'A', 'b' leaves only 'a'.
  const addAll = (given: unknown) => listOf(given).slice(0, most).forEach(add)

  const { signal, destroy } = listening()
  const onKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms its suggestion and mustn't add a
    // half-written tag.
    if (isComposing(event)) return
    if (event.key === 'Enter' || event.key === ',') {
      // Keeps the comma out of the field and keeps Enter from sending a form around it.
      event.preventDefault()
      // A refused tag stays in the field, where it can be corrected.
      if (add(input.value)) input.value = ''
    } else if (event.key === 'Backspace' && !input.value && tags.length > 0) change(tags.slice(0, -1))
  }
  input.addEventListener('keydown', onKey, { signal })
  onPress(list, {
    'data-tag': (place) => {
      // The place on the button fits the array because each change draws all buttons again.
      change(tags.toSpliced(Number(place), 1))
      // The pressed button goes away with its tag, so the focus is given to the input.
      input.focus()
    },
  })
  // Starting tags take the same way as typed ones, so `onChange` is told of each while the control
  // is still being made.
  addAll(value)
  const setValue = (given: unknown) => {
    tags = []
    addAll(given)
    // Needed when nothing was added, as with an empty list: `add` then draws nothing, and the old
    // tags would stay in sight.
    change(tags)
  }
  return { element, input, getValue: () => [...tags], setValue, add, destroy }
}

export type SegmentedControl = Omit<Control<string>, 'input'>

/** A few choices of which one holds. The arrow keys lead from one to the next. */
export function createSegmentedControlR16(
  options?: Given<'options' | 'value' | 'label' | 'onChange'>,
): SegmentedControl {
  const { options: given, value, label } = recordOf(options)
  const segments = listOf(given)
    .slice(0, 20)
    .map((item) => (isRecord(item) ? item : { value: item }) as Record<string, unknown>)
    .map((item) => ({ value: text(item.value, 80), label: text(item.label, 80), isOff: Boolean(item.disabled) }))
    .filter((segment) => segment.value)
  // Only these can be chosen by `setValue` or take the Tab key.
  const free = segments.filter(({ isOff }) => !isOff)
  // A value that matches no segment is kept as it is: none is then shown as pressed, and
  // `getValue` still gives it.
  let chosen = text(value ?? segments[0]?.value, 80)
  const name = text(label, 100, 'Choose an option')
  const element = make(html`<div class="vui-r16-segmented segments" role="group" aria-label="${name}"></div>`)

  const draw = () => {
    // Tab stops at one segment only, the chosen one or else the first that can be chosen; the
    // arrow keys reach the others.
    const reached = free.find((segment) => segment.value === chosen) ?? free[0]
    renew(
      element,
      segments.map(
        (segment) =>
          html`<button type="button" class="vui-r16-segment" data-segment="${segment.value}"
            aria-pressed="${String(segment.value === chosen)}" tabindex="${segment === reached ? 0 : -1}"
            ${segment.isOff && html`disabled`}>${segment.label || segment.value}</button>`,
      ),
    )
  }
  const setValue = (wanted: unknown) => {
    // Compared strictly with the segments' texts: the number 1 doesn't choose '1'. An unknown or
    // disabled value changes nothing.
    if (!free.some((segment) => segment.value === wanted)) return
    chosen = wanted as string
    draw()
  }
  onPress(element, {
    'data-segment': (pressed) => {
      setValue(pressed)
      adapterOf(options, 'onChange')?.(pressed)
    },
  })
  // Handed over as a function, so that the buttons are looked up when they are needed and not held
  // from before a redraw.
  walkInRing(element, () => Array.from(element.querySelectorAll<HTMLElement>('button:not(:disabled)')))
  draw()
  return { element, getValue: () => chosen, setValue }
}

export function createSwitchR16(
  options?: Given<'checked' | 'disabled' | 'label' | 'description' | 'onChange'>,
): Control<boolean> {
  const { checked, disabled, label, description } = recordOf(options)
  const state = [Boolean(checked) && html` checked`, Boolean(disabled) && html` disabled`]
  const element = make(
    html`<label class="vui-r16-switch">
      <input type="checkbox" role="switch" class="switch"${state} />
      <span><strong>${text(label, 100, 'Enable')}</strong>
        ${text(description, 240) && html`<small>${text(description, 240)}</small>`}</span>
    </label>`,
  )
  const input = element.querySelector('input')!
  input.addEventListener('change', () => adapterOf(options, 'onChange')?.(input.checked))
  // The switch shows the new state, but no change event follows, so `onChange` stays silent.
  const setValue = (value: unknown) => {
    input.checked = Boolean(value)
  }
  return { element, input, getValue: () => input.checked, setValue }
}

type SliderOptions = Given<'label' | 'min' | 'max' | 'step' | 'value' | 'disabled' | 'onChange'>

export function createSliderR16(options?: SliderOptions): Control<number> {
  const { label, min, max, step, value, disabled } = recordOf(options)
  // Falls back for whatever gives no finite number, so that NaN or Infinity never gets into the
  // attributes.
  const number = (given: unknown, otherwise: number) => {
    const found = numberFrom(given)
    return Number.isFinite(found) ? found : otherwise
  }
  const name = text(label, 100, 'Value')
  // A step has to be greater than 0: both 0 and -5 become 1.
  const steps = number(step, 1) > 0 ? number(step, 1) : 1
  const element = make(
    html`<label class="vui-r16-slider">
      <span>${name}</span>
      <input type="range" class="slider" min="${number(min, 0)}" max="${number(max, 100)}" step="${steps}"
        value="${number(value, 0)}" aria-label="${name}"${Boolean(disabled) && html` disabled`} />
      <output aria-hidden="true"></output>
    </label>`,
  )
  const input = element.querySelector('input')!
  // Has to follow every change of the value, by hand or from code, or the track and the number
  // beside it would show the old one.
  const show = () => {
    setSlider(input)
    element.querySelector('output')!.textContent = input.value
  }
  // Read back from the input, which the browser keeps within its bounds: 150 with a `max` of 100
  // gives 100.
  const getValue = () => Number(input.value)
  // 'input' fires while the thumb is being dragged, not only on release, so `onChange` may be
  // called many times in one movement.
  input.addEventListener('input', () => {
    show()
    adapterOf(options, 'onChange')?.(getValue())
  })
  const setValue = (given: unknown) => {
    input.value = text(given)
    show()
  }
  show()
  return { element, input, getValue, setValue }
}

/** It shows how far one has come; another step is another stepper. */
export function createStepperR16(steps: unknown, current?: unknown, options?: Given<'label'>): HTMLElement {
  const shown = listOf(steps).slice(0, 30)
  // Held within the list: for four steps the last index is 3. The inner `Math.max` keeps the upper
  // bound from being -1 when there are no steps.
  const active = Math.floor(numberWithin(current, 0, Math.max(0, shown.length - 1), 0))
  const item = (step: unknown, place: number) => {
    // Steps before the active one are complete and later ones unmarked. With `current` at 2, the
    // items numbered 1 and 2 are complete and 3 is the current one.
    const state = place < active && html` class="is-complete"`
    const now = place === active && html` class="is-current" aria-current="step"`
    return html`<li${state || now}>
      <span class="vui-r16-step-number">${place + 1}</span>
      <span class="vui-r16-step-label">${text(isRecord(step) ? step.label : step, 120)}</span>
    </li>`
  }
  const name = text(recordOf(options).label, 100, 'Progress')
  return make(html`<ol class="vui-r16-stepper" aria-label="${name}">${shown.map(item)}</ol>`)
}
