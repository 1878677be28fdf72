/*
 * Draws the settings screen for reminders and handles what is pressed on it. Drawing runs through
 * a fixed list of parts, some of them from neighbouring screens, and the handlers of those screens
 * are merged with the ones here. Adding a reminder goes from the form's fields to a rule, then to
 * the store, and ends in either an answer beside the form or a notice. That answer lives in a
 * variable of the module, so it outlasts a repaint and has to be cleared when the screen closes.
 */
import { repaint } from '#core/shows'
import './reminders.late.css'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { type Options, settingGroup, textRow } from '#kit/setting-rows'
import { selectField, takeLine } from '#memory/record-list'
import { nextFire, ruleFromArgs, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import { validateZone } from '#rules/time/valid-zone'
import { closedPlanned, drawPlanned, openedPlanned, plannedChanges, plannedPresses } from '#schedule/planned-screen'
import { isPushOn } from '#schedule/push'
import { closedPush, drawPush, openedPush, pushPresses } from '#schedule/push-screen'
import { keepReminder } from '#schedule/reminders'
import { drawHooks, hookPresses } from '#schedule/when-then-screen'

/** From top to bottom. What else can fire, or tells of it, has its part here. */
const parts: readonly (() => Markup | null)[] = [drawZone, drawForm, drawPlanned, drawPush, drawHooks, drawEvents]

/**
 * Each part is called anew on every draw, so a change of push, zone or answer shows with the next
 * repaint. A part that has nothing to show gives null.
 */
export function draw(): Markup {
  return html`
    <p class="setting-note">${
      isPushOn()
        ? 'Reminders come into their chats, and as notifications while this app is closed.'
        : 'Reminders come while this app is open. Push notifications, below, reach you while it is closed.'
    }</p>
    ${parts.map((part) => part())}`
}

/** The number is the minutes of quiet. */
const moments: Options = [
  ['', 'At a set time'],
  ['startup', 'When the app opens'],
  ['15', 'After 15 minutes of quiet'],
  ['30', 'After 30 minutes of quiet'],
  ['60', 'After an hour of quiet'],
  ['120', 'After 2 hours of quiet'],
]

/** What the form answers. It stands until the next try. */
let message = ''

function drawForm(): Markup {
  return html`
    <form class="setting-form" data-submit="addReminder">
      <input class="input" name="text" maxlength="200" placeholder="Remind me to…" aria-label="Reminder text" autocomplete="off" dir="auto" data-rem-text190 />
      <div class="key-field">
        ${selectField('comes', 'When it comes', moments, '')}
        <input class="input" type="datetime-local" name="when" aria-label="When" data-rem-when190 />
        <button class="button primary" data-rem-add190>Add reminder</button>
      </div>
      <p class="setting-note" role="status" aria-live="polite" data-rem-msg190>${message}</p>
    </form>`
}

function drawEvents(): Markup | null {
  const events = [
    ['On app start', 'When the app opens, once each time.'],
    [
      'At a set time',
      isPushOn()
        ? 'Comes at the time saved: into its chat, or as a notification while the app is closed.'
        : 'At the time saved, while the app is open. If it was closed, you are told what you have missed.',
    ],
    ['When idle', 'After you have been quiet for a while, with the app open.'],
  ] as const
  return settingGroup(
    'When reminders and routines come',
    events.map(([title, about]) => textRow({ title, about })),
  )
}

/** Only where the device doesn't know where it is. */
function drawZone(): Markup | null {
  // One valid zone is enough to hide the form, be it the saved one or the one the browser reports.
  if (validateZone(state.longTerm.tz).ok || validateZone(Intl.DateTimeFormat().resolvedOptions().timeZone).ok)
    return null
  return html`<form id="tzRow20" class="setting-form" data-submit="setZone">
    <div class="key-field">
      <input id="tzInput20" class="input" name="zone" placeholder="Africa/Nairobi" aria-label="Your time zone" autocomplete="off" />
      <button id="tzSave20" class="button primary">Save time zone</button>
    </div>
  </form>`
}

/**
 * The text has to be set before the repaint, because the form reads it while it is drawn.
 */
function answer(text: string): void {
  message = text
  repaint()
}

/**
 * The checks run from the missing text to the impossible time, and the first that fails gives the
 * only answer. Nothing is stored until all have passed.
 */
async function addReminder(_: string, element: HTMLElement): Promise<void> {
  const form = element as HTMLFormElement
  const [text, when] = [takeLine(form), takeLine(form, 'when')]
  if (!text) return answer('Write what the reminder is for first.')
  const comes = takeLine(form, 'comes')
  const rule = comes ? ruleOfEvent(comes) : ruleAt(when)
  // This comes before the check of the rule, so that a blank date gets its own answer and not the
  // one for an unreadable date.
  if (!comes && !when) return answer('Pick a date and time first.')
  if (!rule) return answer('That date and time did not look right — pick them again.')
  // A rule for an event has no clock time to compare, so only a set time is checked against now.
  if (!comes && !nextFire(rule, Date.now(), userZone())) return answer('Pick a time in the future.')
  answer('Saving…')
  const { isKept } = await keepReminder({ kind: 'reminder', rule, text, chatId: openChat()?.id ?? null })
  // Only the device's own copy decides here. A relay that hasn't confirmed the reminder doesn't
  // make this fail. The form is reset only further down, so this return leaves that out.
  if (!isKept) return answer('The reminder could not be saved just now.')
  form.reset()
  answer('')
  notify20('action', `You will be reminded ${whenOf(rule)}.`)
}

/**
 * Anything but "startup" is taken as minutes, so "30" becomes after_minutes: 30. A new choice in
 * the list must therefore be a number or get its own case here.
 */
const ruleOfEvent = (comes: string): StoredRule =>
  comes === 'startup' ? { kind: 'startup' } : { kind: 'idle', after_minutes: Number(comes) }

/**
 * The first 16 characters reach to the minute: "2026-06-10T09:00:30" becomes "2026-06-10T09:00". A
 * date that the parser throws at gives null, which the caller turns into an answer.
 */
function ruleAt(when: string): ScheduleRule | null {
  try {
    return ruleFromArgs({ at: when.slice(0, 16) })
  } catch {
    return null
  }
}

/**
 * The keys are the names that the forms carry in data-submit, so both have to be renamed together.
 */
export const presses = {
  addReminder,
  ...plannedPresses,
  ...hookPresses,
  ...pushPresses,
  setZone(_: string, form: HTMLElement) {
    const zone = validateZone(takeLine(form, 'zone'))
    if (!zone.ok) return void notify20('action', 'That is not a timezone I recognise — try Africa/Nairobi.')
    // What is saved is the zone as the check gives it back, not the text as typed.
    state.longTerm.tz = zone.zone
    save()
    notify20('done', `Timezone set to ${zone.zone}`)
  },
}

export function opened(): void {
  openedPush()
  openedPlanned()
}

/**
 * Without the reset, the last answer would still stand beside the form when the screen is opened
 * again.
 */
export function closed(): void {
  message = ''
  closedPush()
  closedPlanned()
}

export const changes = plannedChanges
