/*
 * Draws the settings screen for paired devices and keeps it current while it is open. `draw`
 * rebuilds the whole markup each time from shared state, stored device texts and a few module
 * variables, so whatever must outlast a repaint has to live in one of those. Buttons and the form
 * name their handler in `data-press` or `data-submit`, and those names are the keys of `presses`.
 * `opened` starts two timers that look for other devices and for pairing requests, and both lead
 * to `repaint`. `closed` has to follow it, or they go on running.
 */
import { repaint } from '#core/shows'
import { isLeftKey } from '#relay/server-copy'
import { appNames } from '#rules/app-names'
import './devices.late.css'
import { connState76 } from '#connectors/records'
import { type PairingAsked, pairingAsked } from '#core/ask-to-pair'
import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { newDevices, syncPullShared150 } from '#core/news-of-devices'
import { state } from '#core/state'
import { deviceId150, pairSecret150, syncKey150 } from '#core/sync-key'
import { momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { takeLine } from '#memory/record-list'
import { type Device, isNameless, lastSeenText150 } from '#rules/records/devices'
import { inQuotes } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import {
  deleteDeviceData150,
  deviceRows150,
  ensureExtRow150,
  newCode150,
  offerCode,
  pairWith150,
  pingDevice150,
  refreshDeviceData150,
  renameDevice150,
  restoreFromServer,
  setDeliverTo150,
  shownName,
  unpairDevice150,
} from '#schedule/device-actions'

export function draw(): Markup {
  const { deliverTo } = state.devices150
  // The note quotes “Any device”, the label that `row` gives the target button of a chosen device,
  // so the two wordings have to change together.
  const note =
    deliverTo === 'any'
      ? undefined
      : 'Results go to the device above unless a chat says otherwise. Tap "Any device" on that row to go back to whichever device you are on.'
  return html`
    <p class="setting-note">The devices Vexora knows. Results go to the one you are on, or the one you pick. Pairing links this device with another under one shared key, so chats back up together and a reply read on one device clears on the other.</p>
    <div id="devicesList150">${settingGroup('Your devices', deviceRows150().map(row), note)}</div>
    ${drawPairing()}
    ${settingGroup('What your server keeps', [
      actionRow({
        title: 'Restore chats from your server',
        about: 'Chats, notes and goals that it has and this device lacks.',
        press: 'restore',
        forward: true,
      }),
    ])}
    ${drawData()}`
}

function row(device: Device): Markup {
  const { id, kind, lastSeen } = device
  const name = shownName(device)
  const [isOwn, isTarget, isApp] = [id === deviceId150(), id === state.devices150.deliverTo, kind === 'app']
  const isUnknown = isNameless(id)
  // Parts that don't apply are false and get filtered out before joining, so no stray dots appear.
  // An app that was just paired and receives the results reads “Device”, then its last-seen text,
  // “Results go here” and “New”.
  const about = [
    isUnknown ? 'A program, or a page from before an update' : isApp ? 'Device' : 'Desktop Chrome',
    isOwn ? 'This device' : lastSeenText150(lastSeen, Date.now()),
    isTarget && 'Results go here',
    // Several may be called alike.
    newDevices.ids().includes(id) && 'New',
  ]
  // The visible label is the same on several rows, so the spoken one adds the device's name.
  // `data-id` tells which device a press is meant for.
  const button = (press: string, label: string) =>
    html`<button type="button" class="button quiet" data-press="${press}" data-id="${id}" aria-label="${label}: ${name}">${label}</button>`
  // This device offers only Rename, since it can't ping or unpair itself. Another named app has
  // all four buttons, while a nameless one, or one that isn't an app, has just Rename and Unpair.
  return html`<div class="device150" data-key="${id}">
    ${textRow({ title: name, about: about.filter(Boolean).join(' · ') })}
    <div class="setting-buttons">
      ${button('rename', 'Rename')}
      ${!isOwn && isApp && !isUnknown && [button('target', isTarget ? 'Any device' : 'Send results here'), button('ping', 'Ping')]}
      ${!isOwn && button('unpair', 'Unpair')}
    </div>
  </div>`
}

/**
 * Kept outside `draw` so that a repaint by the timers doesn't hide the code again. `closed` resets
 * it, and the next visit starts with the code masked.
 */
let isCodeShown = false
let asked: PairingAsked | null = null
/** Somebody has asked since the screen was opened, and may be paired in a moment. */
let isAwaited = false

/** Whoever has sent this code to somebody sees here that it is used. */
function drawAsked({ name, number, at }: PairingAsked): Markup {
  const who = `${inQuotes(shownName({ id: '', name }))} has asked to be paired ${momentOf(at)}`
  return html`<p id="devicesAsked150" class="setting-note" role="status">${who}. If you have it in your hands, type this number there: <strong>${number}</strong></p>`
}

function drawPairing(): Markup {
  const code = pairSecret150()
  // A missing or garbled entry becomes 0 or NaN. Neither is above 0, so the sentence with the date
  // is left out instead of showing 1970 or throwing in `format`.
  const madeAt = Number(readDeviceText('vexora_pair150_at'))
  const day = new Intl.DateTimeFormat('en-GB', { dateStyle: 'medium', timeZone: userZone() })
  const made = madeAt > 0 ? `Created ${day.format(madeAt)}. ` : ''
  // A key that the other devices have left gets the warning instead of the promise that the code
  // stays valid. The creation date is dropped with it.
  const valid = isLeftKey(syncKey150())
    ? 'This code is over: your devices have a new one. Type that in below. If you didn’t make it, make a new one here.'
    : `${made}This code stays valid until you make a new one. Write it down: on any device, it also brings back chats that this one has lost.`
  const [word, name] = isCodeShown ? ['Hide', 'Hide pairing code'] : ['Show', 'Show pairing code']
  return html`<section class="setting-group">
    <h2>Pair another device</h2>
    <div class="setting-form">
    <p class="setting-note">On your other device, open Settings under Devices and enter this code. Both devices then share one backup key.</p>
    <div class="key-field">
      <input id="devicesCode150" class="input" type="${isCodeShown ? 'text' : 'password'}" readonly value="${code}" placeholder="No code yet" aria-label="Pairing code" autocomplete="off" />
      <button type="button" id="devicesCodeShow150" class="button" data-press="showCode" aria-label="${name}">${word}</button>
      <button type="button" id="devicesNewCode150" class="button" data-press="newCode">New code</button>
    </div>
    <p id="devicesCodeMeta150" class="setting-note">${code && valid}</p>
    ${asked && drawAsked(asked)}
    <form class="key-field" data-submit="pair">
      <input id="devicesEnterCode150" class="input" name="code" maxlength="12" placeholder="Code from your other device" aria-label="Code from your other device" autocomplete="off" autocapitalize="characters" spellcheck="false" />
      <button id="devicesPairBtn150" class="button primary">Pair</button>
    </form>
    </div>
  </section>`
}

function drawData(): Markup {
  const { contacts, calendar, updatedAt, source } = state.deviceData150
  const isEmpty = contacts.length === 0 && calendar.length === 0
  // As in `row`, false parts fall away. With 12 contacts, 3 events, `updatedAt` at 0 and `source`
  // as 'paired', it reads “12 contacts, 3 events · from your paired device.”
  const saved = [
    `${contacts.length} contacts, ${calendar.length} events`,
    updatedAt > 0 && `saved ${dayText(partsIn(updatedAt, userZone()))}`,
    source === 'paired' && 'from your paired device',
    source === 'unpaired' && 'from a device that was paired',
  ]
  // This count of 0, 1 or 2 is the index into `google` below. Another service in the list needs
  // another sentence there, in the right place, or the status would be undefined.
  const connected = ['gcontacts', 'gcal'].filter((service) => connState76(service) === 'connected').length
  const google = [
    `Google isn’t connected — connect it in Settings → ${appNames.services}.`,
    `Google is partly connected — look into Settings → ${appNames.services}.`,
    'Google connected.',
  ]
  return html`<section id="devicesData150" class="setting-group">
    <h2>Device data</h2>
    <p class="setting-note">Contacts and calendar saved on this device, so Vexora can answer from the saved copy. Deleting the local copy never touches your Google account or your other device.</p>
    <p class="setting-note">${saved.filter(Boolean).join(' · ')}.</p>
    <div class="setting-buttons">
      <button type="button" id="devicesRefresh150" class="button" data-press="refreshData">Refresh from Google</button>
      ${!isEmpty && html`<button type="button" id="devicesDeleteData150" class="button" data-press="deleteData">Delete local copy</button>`}
    </div>
    <p id="devicesGoogleStatus150" class="setting-note">${google[connected]}</p>
  </section>`
}

export const presses = {
  rename: renameDevice150,
  target: setDeliverTo150,
  ping: pingDevice150,
  unpair: unpairDevice150,
  /** Without a code, this makes one. */
  showCode() {
    isCodeShown = !isCodeShown
    if (isCodeShown) offerCode()
  },
  async newCode() {
    await newCode150()
  },
  // The field is emptied only when pairing succeeds, so a mistyped code stays there to be
  // corrected.
  async pair(_: string, element: HTMLElement) {
    const form = element as HTMLFormElement
    if (await pairWith150(takeLine(form, 'code'))) form.reset()
  },
  restore: restoreFromServer,
  refreshData: refreshDeviceData150,
  deleteData: deleteDeviceData150,
}

/**
 * Holds the running timers, so that `endTimers` can stop them from both `opened` and `closed`.
 * Opening twice in a row therefore doesn't leave a second pair ticking.
 */
let timers: ReturnType<typeof setInterval>[] = []
/**
 * In milliseconds. The timer ticks all the while the screen is open, but looks for others only
 * while the code is shown or somebody has asked, as only then is a new device expected.
 */
const whileCodeIsShown = 5000
/** Somebody stands before the other device and waits for the number. */
const whileOpen = 2000

/** Others may have joined since, or been seen. */
export function opened(): void {
  ensureExtRow150()
  void lookForOthers()
  endTimers()
  timers = [
    setInterval(() => (isCodeShown || isAwaited) && void lookForOthers(), whileCodeIsShown),
    setInterval(lookWhoAsks, whileOpen),
  ]
}

async function lookWhoAsks(): Promise<void> {
  const now = await guard('Looking who asks to be paired', pairingAsked, null)
  // Requests are told apart by their time alone. Two nulls compare as undefined with undefined, so
  // the usual case of nobody asking ends here without a repaint every two seconds.
  if (now?.at === asked?.at) return
  asked = now
  // Stays true when the request is gone again, unlike `asked`: it may have vanished because the
  // pairing went through, and then the new device still has to be fetched.
  if (now) isAwaited = true
  repaint()
}

/**
 * Forgets the request along with the timers, so a number from an earlier visit isn't shown on the
 * next one.
 */
function endTimers(): void {
  for (const timer of timers) clearInterval(timer)
  asked = null
  isAwaited = false
}

async function lookForOthers(): Promise<void> {
  // A failed pull is swallowed on purpose: the screen is painted anew with what is known, and the
  // next look tries again.
  await syncPullShared150().catch(() => undefined)
  repaint()
}

export function closed(): void {
  // Devices lose their “New” mark on leaving, not on opening, so it stays readable for the whole
  // visit.
  newDevices.forget()
  isCodeShown = false
  endTimers()
}
