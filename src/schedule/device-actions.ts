import { connectorCall } from '#connectors/ask-service'
import { askToPair, endAsking } from '#core/ask-to-pair'
import { syncPush76 } from '#core/backup'
import { deviceDataStore150 } from '#core/device-data'
import { announceDevices150, currentDevice150, ensureThisDevice150, namedDevices } from '#core/devices'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { joinDevices, sendDeviceCommand150, syncPullShared150 } from '#core/news-of-devices'
import { pairCode150, pairCodeProblem150, pairFromCode150, pairNewCode150 } from '#core/pairing'
import { changeSharedBlob, sharedBlobPut150 } from '#core/shared-blobs'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { deviceId150, isPaired150, keyOfCode, pairSecret150 } from '#core/sync-key'
import { hideBanner } from '#kit/banners'
import { confirmDlg132, promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { isLeftKey } from '#relay/server-copy'
import { appNames } from '#rules/app-names'
import { listOf, recordOf } from '#rules/record'
import { type Device, lastSeenText150, normDevices150 } from '#rules/records/devices'
import { foldPairCode } from '#rules/safety/pairing'
import { asDrawn, inQuotes } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

const extension = 'chrome-extension'

/** This device first, when it is not among them yet. */
export function deviceRows150(): Device[] {
  const { list } = state.devices150
  const isListed = list.some(({ id }) => id === deviceId150())
  return isListed ? list : [currentDevice150(), ...list]
}

/** The user's browser on a desk is one of them as long as it is linked. */
export function ensureExtRow150(): void {
  const id = state.myChromeExtId19 && `ext:${state.myChromeExtId19.slice(0, 12)}`
  const { list, deliverTo } = state.devices150
  if (!id || list.some((device) => device.id === id)) return
  const row = { id, name: 'Desktop Chrome', kind: extension, pairedAt: Date.now(), lastSeen: Date.now() }
  keep([...list, row], deliverTo)
}

function keep(list: readonly Device[], deliverTo: string): void {
  state.devices150 = normDevices150({ list, deliverTo }, Date.now())
  save()
}

/**
 * Each device calls itself "This phone" until somebody names it, which would mean the wrong one elsewhere. Of several that are called
 * alike, those that came later have a number: otherwise nobody could tell which one they unpair.
 */
export function shownName({ id, name }: Pick<Device, 'id' | 'name'>): string {
  const shown = nameHere({ id, name })
  const alike = deviceRows150().filter((one) => looksOf(nameHere(one)) === looksOf(shown))
  const place = id === deviceId150() ? 0 : alike.findIndex((one) => one.id === id)
  return place > 0 ? `${shown} (${place + 1})` : shown
}

const nameHere = ({ id, name }: Pick<Device, 'id' | 'name'>): string =>
  id === deviceId150() ? name : asDrawn(name).replace(/^This (?=phone$|laptop$)/, 'Another ')
/** "My phone" with a sign in it that has no look is called alike, too. */
const looksOf = (name: string): string => name.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '') || name

const rowOf = (id: string) => deviceRows150().find((device) => device.id === id)

export async function renameDevice150(id: string): Promise<void> {
  const device = rowOf(id)
  const name = device && (await promptSheet176('Name this device', { initial: device.name, maxlength: 40 }))?.trim()
  if (!device || !name) return
  const rows = deviceRows150().map((one) => (one.id === id ? { ...one, name } : one))
  keep(rows, state.devices150.deliverTo)
  await announceDevices150()
}

export function setDeliverTo150(id: string): void {
  keep(deviceRows150(), state.devices150.deliverTo === id ? 'any' : id)
}

export async function pingDevice150(id: string): Promise<void> {
  const isSent = await sendDeviceCommand150(id, 'ping')
  if (isSent) notify20('action', 'Ping sent — that device answers by updating its last seen time.')
  else notify20('fail', 'That device could not be reached just now.')
}

export async function unpairDevice150(id: string): Promise<void> {
  const device = rowOf(id)
  if (!device) return
  const isExtension = device.kind === extension
  const others = namedDevices().filter((one) => one.kind !== extension && one.id !== id && one.id !== deviceId150())
  const after = isExtension
    ? 'and the desktop browser link is removed.'
    : '— pair it again with a new code to reconnect it.'
  const alsoOthers = !isExtension && others.length > 0 ? ' Your other devices need the new code as well.' : ''
  const changed = isExtension
    ? ''
    : ` Reminders that were made on it end, and it loses its keys for models and for other programs, its connected services and its saved logins. What it has changed stays. If somebody else has it, look through Memory, too.`
  const detail = `It stops sharing this backup key ${after}${alsoOthers}${changed}`
  if (!(await confirmDlg132(`Unpair ${inQuotes(shownName(device))}?`, detail, 'Unpair'))) return
  if (isExtension) {
    state.myChromeExtId19 = ''
    guard('Letting go of the desktop browser', () => late.syncMyChrome19?.(), undefined)
  } else if (!pairNewCode150()) return void notify20('fail', 'No new code could be made, so it is still paired.')
  const { list, deliverTo } = state.devices150
  keep(
    list.filter((one) => one.id !== id),
    deliverTo,
  )
  const without = ({ devices }: Record<string, unknown>) => ({
    v: 150,
    devices: listOf(devices).filter((one) => recordOf(one).id !== id),
  })
  void changeSharedBlob('__devices150', without)
  if (!isExtension) offerCode()
  void takeUpKey()
  if (!isExtension) await readAgain()
}

async function readAgain(): Promise<void> {
  const { deviceData150: data } = state
  // “Ann Lee” may be somebody else among contacts that came from there.
  if (data.source === 'paired') state.deviceData150 = { ...data, source: 'unpaired' }
  save()
  const read = async () => (await import('#settings/backup/whose-words')).readInstructionsAgain()
  await guard('Reading the instructions again', read, undefined)
}

/** The banner that says that this device lacks the new code. */
export const codeReplaced = 'codeReplaced150'

/** The relay knows the devices of one user by the key that they share. */
async function takeUpKey(): Promise<void> {
  hideBanner(codeReplaced)
  await guard('Renewing notifications', async () => (await import('#schedule/push')).renewPush(), undefined)
}

export async function newCode150(): Promise<void> {
  const wasPaired = isPaired150()
  const isSure =
    !wasPaired ||
    (await confirmDlg132(
      'Make a new pairing code?',
      'Your other device will need the new code to stay paired. Until it has it, its connected services and saved logins rest.',
      'New code',
    ))
  if (!isSure || !pairNewCode150()) return
  offerCode()
  if (wasPaired) notify20('action', 'New pairing code — your other device needs this new code to stay paired.')
  repaint()
  void takeUpKey()
  if (wasPaired) await readAgain()
}

const usualProblem = 'That code does not look right — it is 10 letters and numbers, shown on your other device.'

/** Whoever types the code elsewhere finds this device at once. */
export function offerCode(): void {
  if (!pairCode150()) return
  ensureThisDevice150()
  void guard('Telling who offers the code', announceDevices150, undefined)
}

const isCodeHere = (code: string): boolean => foldPairCode(code) === pairSecret150()

/** A device that has the page open says so every few minutes. */
const lately = 10 * 60_000

/** Whether the user has the other device in their hands. No letter knows the number that is shown there now. */
async function isAtHand(code: string): Promise<boolean> {
  const asked = await guard('Asking the other device', () => askToPair(code), null)
  if (isLeftKey(keyOfCode(code))) {
    notify20('fail', 'That code was replaced by a new one. Your other device shows it, under Settings → Devices.')
    return false
  }
  const latest = asked?.others[0]
  const name = latest && inQuotes(shownName(latest))
  const isThere = name && Date.now() - latest.lastSeen < lately
  let isGone = !isThere
  if (isThere) {
    const number = await promptSheet176('Which number does your other device show?', {
      label: `${name} shows it now, under Settings → Devices. If that isn’t a device of your own, stop here: whoever has it would read all your chats, and use the browser where you are signed in.`,
      placeholder: 'Four digits',
      maxlength: 4,
      confirmLabel: 'Pair',
      fileButtonLabel: 'I don’t have it here',
      onFileButton: () => {
        isGone = true
      },
    })
    void guard('Taking back the question', () => endAsking(code), undefined)
    if (number && number !== asked.number)
      notify20('fail', 'Your other device shows another number, so nothing was paired.')
    if (!isGone) return number === asked.number
  }
  const whose = name ? `${name} has this code, and was ${lastSeenText150(latest.lastSeen, Date.now())}. ` : ''
  return confirmDlg132('Pair without your other device?', `${whose}${whoReads}`, 'Pair')
}
const whoReads =
  'Whoever has this code then reads all your chats and all that Vexora knows of you, from now on too, and uses the browser where you are signed in. Go on only if you wrote it down yourself, from a device of your own. If a letter, a mail or a caller gave it to you, cancel.'

/** True when this device is paired now. A letter that calls a stranger's code a repair would have them read everything. */
export async function pairWith150(code: string): Promise<boolean> {
  const problem = pairCodeProblem150(code)
  const isNew = !problem && !isCodeHere(code)
  if (isNew && !(await isAtHand(code))) return false
  // Until now it went on with whoever else had the former code, perhaps on a phone that is lost.
  if (isNew && isPaired150()) await readAgain()
  if (problem || !pairFromCode150(code)) {
    notify20('fail', problem || usualProblem)
    return false
  }
  if (isNew) {
    joinDevices()
    // Of those that had the former code, each comes back once it has this one. Until then no result may go there.
    const isHere = ({ id, kind }: Device) => id === deviceId150() || kind === extension
    keep(state.devices150.list.filter(isHere), state.devices150.deliverTo)
  }
  ensureThisDevice150()
  notify20('action', 'Paired — this device now shares one backup key with your other device.')
  repaint()
  void takeUpKey()
  await guard('Telling the paired devices', announceDevices150, undefined)
  await guard('Bringing the paired devices in step', syncPullShared150, undefined)
  repaint()
  // Each gets what the other one has.
  void syncPush76()
  // From now on the server knows whose reminders these are too.
  void late.schedulerPoll20?.(openChat())
  return true
}

/** Whoever has said "Not now" to the offer finds it again. */
export async function restoreFromServer(): Promise<void> {
  const isOffered = await late.offerOnceMore?.()
  if (isOffered) late.closeSettings76?.()
  else if (isOffered === false) notify20('done', 'All that your server keeps for this device is here already.')
  else notify20('fail', 'Your server can’t be reached just now. Try again in a moment.')
}

/** Contacts and the coming week, so that questions about them are answered from here. */
export async function refreshDeviceData150(): Promise<void> {
  const week = { timeMin: new Date().toISOString(), timeMax: new Date(Date.now() + 7 * DAY_MS).toISOString() }
  const calendar = { ...week, maxResults: 100, singleEvents: true }
  const kept = [await fetchData('gcontacts', 'listConnections'), await fetchData('gcal', 'listEvents', calendar)]
  if (!kept.includes(true)) {
    notify20('fail', `Nothing new could be saved — check Google in Settings → ${appNames.services}.`)
    return
  }
  const { contacts, calendar: events, updatedAt } = state.deviceData150
  const blob = { v: 150, contacts, calendar: events, updatedAt: updatedAt || Date.now(), from: deviceId150() }
  if (isPaired150())
    await guard('Sharing contacts and calendar', () => sharedBlobPut150('__devicedata150', blob), false)
  notify20('action', 'Saved the contacts and calendar on this device.')
  repaint()
}

async function fetchData(
  service: string,
  operation: string,
  parameters: Record<string, unknown> = {},
): Promise<boolean> {
  const { ok, result } = await connectorCall(service, operation, parameters)
  return ok && deviceDataStore150(service, operation, parameters, result)
}

export async function deleteDeviceData150(): Promise<void> {
  const question = 'Delete the contacts and calendar saved on this device?'
  if (!(await confirmDlg132(question, 'Your Google account and your other device are untouched.'))) return
  state.deviceData150 = { contacts: [], calendar: [], updatedAt: 0, source: '', deletedAt: Date.now() }
  save()
}
