import './reminders.late.css'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { userZone } from '#core/zone'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { paintScreen } from '#kit/screen'
import { actionRow, rowWithButton, settingGroup, textRow } from '#kit/setting-rows'
import { offerUndo } from '#kit/undo'
import { emptyLine, takeLine, timeWord } from '#memory/record-list'
import { validateZone } from '#rules/blob'
import { partsIn } from '#rules/calendar'
import { repeatInWords } from '#rules/rule-words'
import { nextFire, ruleFromArgs, type ScheduleRule } from '#rules/schedule'
import { type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/mirror'
import { keepReminder } from '#schedule/reminders'
import { dropTask, taskOfCopy } from '#schedule/tasks'

const screen = 'settings-reminders'

/** From top to bottom. What else can fire, or tells of it, has its part here. */
const parts: readonly (() => Markup | null)[] = [drawZone, drawForm, drawList, drawEvents]

export function draw(): Markup {
  return html`
    <p class="setting-note">What fires when, and what can go wrong. Reminders only fire while this app is open — it cannot wake itself up.</p>
    ${parts.map((part) => part())}`
}

/** What the form answers. It stands until the next try. */
let message = ''

function drawForm(): Markup {
  return html`
    <form class="setting-form" data-submit="addReminder">
      <input class="input" name="text" maxlength="200" placeholder="Remind me to…" aria-label="Reminder text" autocomplete="off" dir="auto" data-rem-text190 />
      <div class="key-field">
        <input class="input" type="datetime-local" name="when" aria-label="When" data-rem-when190 />
        <button class="button primary" data-rem-add190>Add reminder</button>
      </div>
      <p class="setting-note" role="status" aria-live="polite" data-rem-msg190>${message}</p>
    </form>`
}

function drawList(): Markup {
  const all = schedulerMirrorRead20()
  const isClosed = ({ done, delivered }: Reminder) => Boolean(done || delivered)
  const next = ({ nextTs }: Reminder) => nextTs ?? Number.POSITIVE_INFINITY
  const open = all.filter((one) => !isClosed(one)).sort((one, other) => next(one) - next(other))
  return html`<div id="remindersList20" class="record-part">
    ${all.length === 0 && emptyLine('No reminders yet.')}
    ${settingGroup('Reminders', open.map(row))}
    ${settingGroup('Over', all.filter(isClosed).reverse().map(row))}
  </div>`
}

const kinds: Record<string, string> = {
  startup: 'On app start',
  idle: 'When idle',
  once: 'At a set time',
  commitment: 'Commitment',
}

function row(reminder: Reminder): Markup {
  const { localId, text, name, rule, kind = '' } = reminder
  const title = text || name || 'a reminder'
  const label = repeatInWords(rule) || kinds[rule?.kind || kind] || 'Reminder'
  const about = [label.charAt(0).toUpperCase() + label.slice(1), statusOf(reminder)].join(' — ')
  const button = { label: 'Delete', about: title, press: 'deleteReminder', id: localId }
  return rowWithButton(actionRow({ title, about, press: 'openChat', id: localId }), button)
}

function statusOf({ done, delivered, deliveredAt, workerOk, nextTs, serverStatus147 }: Reminder): string {
  if (done) return 'Done'
  if (delivered && serverStatus147?.status === 'missed') return 'Missed'
  if (delivered) return `Delivered ${timeWord(deliveredAt)}`.trim()
  const next = nextTs ? `, ${timeWord(nextTs)}` : ''
  if (workerOk === false) return `Not saved on the server — saved on this phone only.${next.replace(', ', ' ')}`
  return serverStatus147?.enabled === false ? 'Paused' : `Waiting${next}`
}

function drawEvents(): Markup | null {
  const events = [
    ['On app start', 'Fires when the app opens, at most once per opening.'],
    [
      'At a set time',
      'Fires at the one time saved, only while the app is open. If the app was closed, a missed one-off is recorded as missed instead of firing.',
    ],
    ['When idle', 'Fires after the app has sat idle, only while it is open.'],
  ] as const
  return settingGroup(
    'What can fire',
    events.map(([title, about]) => textRow({ title, about })),
  )
}

/** Only where the device doesn't know where it is. */
function drawZone(): Markup | null {
  if (validateZone(state.longTerm.tz).ok || validateZone(Intl.DateTimeFormat().resolvedOptions().timeZone).ok)
    return null
  return html`<form id="tzRow20" class="setting-form" data-submit="setZone">
    <div class="key-field">
      <input id="tzInput20" class="input" name="zone" placeholder="Africa/Nairobi" aria-label="Your time zone" autocomplete="off" />
      <button id="tzSave20" class="button primary">Save time zone</button>
    </div>
  </form>`
}

function answer(text: string): void {
  message = text
  paintScreen(screen)
}

async function addReminder(_: string, element: HTMLElement): Promise<void> {
  const form = element as HTMLFormElement
  const [text, when] = [takeLine(form), takeLine(form, 'when')]
  if (!text) return answer('Write what the reminder is for first.')
  if (!when) return answer('Pick a date and time first.')
  const rule = ruleAt(when)
  if (!rule) return answer('That date and time did not look right — pick them again.')
  const at = nextFire(rule, Date.now(), userZone())
  if (!at) return answer('Pick a time in the future.')
  answer('Saving…')
  const { isKept } = await keepReminder({ kind: 'reminder', rule, text, chatId: openChat()?.id ?? null })
  if (!isKept) return answer('The reminder could not be saved just now.')
  form.reset()
  answer('')
  notify20('action', `Reminder set for ${shortTime(at)}.`)
}

function ruleAt(when: string): ScheduleRule | null {
  try {
    return ruleFromArgs({ at: when.slice(0, 16) })
  } catch {
    return null
  }
}

/** "24 Dec, 17:00" */
function shortTime(at: number): string {
  const { d, h, mi } = partsIn(at, userZone())
  const month = new Intl.DateTimeFormat('en-GB', { month: 'short', timeZone: userZone() }).format(at)
  return `${d} ${month}, ${String(h).padStart(2, '0')}:${String(mi).padStart(2, '0')}`
}

async function deleteReminder(id: string): Promise<void> {
  const task = taskOfCopy(id)
  if (!task?.copy) return
  const { rule = null, text = '', kind = 'reminder', chatId, extra = {}, delivered, done, serverKind } = task.copy
  if (!(await dropTask(task))) {
    return void notify20('fail', `The reminder service could not be reached, so “${task.title}” is still there.`)
  }
  paintScreen(screen)
  const isOpen = !delivered && !done
  if (!isOpen) return
  offerUndo(`“${task.title}” is deleted`, async () => {
    await keepReminder({ rule, text, kind, chatId: chatId ?? null, extra }, serverKind)
    paintScreen(screen)
  })
}

export const presses = {
  addReminder,
  deleteReminder,
  openChat(id: string) {
    const chatId = reminderNamed(id)?.chatId
    if (!chatId || !state.chats[chatId]) return void notify20('action', 'Its chat is no longer there.')
    late.closeSettings76?.()
    late.switchChat?.(chatId)
  },
  setZone(_: string, form: HTMLElement) {
    const zone = validateZone(takeLine(form, 'zone'))
    if (!zone.ok) return void notify20('action', 'That is not a timezone I recognise — try Africa/Nairobi.')
    state.longTerm.tz = zone.zone
    save()
    notify20('done', `Timezone set to ${zone.zone}`)
  },
}

/** Another device may have told or deleted some of them. */
export function opened(): void {
  void late.schedulerPoll20?.(openChat()).then(() => paintScreen(screen))
}

export function closed(): void {
  message = ''
}
