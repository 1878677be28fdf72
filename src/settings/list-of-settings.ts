import { guard } from '#core/guard'
import { paintNow } from '#core/shows'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { byId } from '#kit/page'
import { renew, settleField } from '#kit/renew'
import { isScreenShown } from '#kit/screen'
import { choiceField, rowText, settingGroup } from '#kit/setting-rows'
import {
  isScreen,
  type Setting,
  type SettingGroup,
  screensElsewhere,
  settingGroups,
  settingNamed,
  settingsIn,
} from '#kit/settings-table'
import { answers } from '#settings/last-checks'
import { filterSettingsHome189 } from '#settings/search'

const groups = Object.keys(settingGroups) as SettingGroup[]

/** Every row in view shows what is set now. */
export function syncSettingsHome76(): void {
  if (!isScreenShown('settings')) return
  renew(byId('settingsList'), homeGroups(settingsIn))
  filterSettingsHome189(byId<HTMLInputElement>('settingsHomeFilter189').value)
}

/** As many as the window of a phone has room for. */
const inView = 14
/** In milliseconds: by then the list has come in. */
const untilIn = 150

/** Drawn beside the page, for its first opening. */
let ahead: { text: string; rows: DocumentFragment } | undefined

/** In a quiet moment: most people open Settings once, and wait for the first time. */
export function drawAhead(): void {
  const drawn = homeGroups(settingsIn, { most: inView })
  const holder = document.createElement('template')
  paint(holder, drawn)
  ahead = { text: drawn.join(''), rows: holder.content }
}

/** The list is there at once, however long it has become: what is out of view follows. */
export function fillHome(): void {
  const list = byId('settingsList')
  const drawn = homeGroups(settingsIn, { most: inView })
  if (!list.firstChild && ahead?.text === drawn.join('')) list.append(ahead.rows)
  else renew(list, drawn)
  ahead = undefined
  setTimeout(syncSettingsHome76, untilIn)
}

/** On a desk the screens stand in the list at the side, so this is what is left. */
export function drawControls(): Markup[] {
  return homeGroups((group) => settingsIn(group).filter((row) => !isScreen(row)), { isCopy: true })
}

function homeGroups(
  rowsIn: (group: SettingGroup) => Setting[],
  { isCopy = false, most = Number.POSITIVE_INFINITY } = {},
): Markup[] {
  let left = most
  const drawn = groups.map((group) => {
    const own = rowsIn(group).slice(0, left)
    left -= own.length
    return settingGroup(
      settingGroups[group],
      own.map((row) => settingRow(row, isCopy)),
    )
  })
  if (!isCopy && left > 0) {
    const away = screensElsewhere().map((row) => settingRow(row, false, true))
    drawn.push(settingGroup('Elsewhere', away))
  }
  const said = html`<p class="setting-note settings-notice" role="status" ${answers.notice ? '' : html`hidden`}>${answers.notice}</p>`
  return [...drawn.filter((group) => group !== null), said]
}

/** A copy on a desk is found by `data-parity-id`, so that no id is there twice. */
function settingRow(row: Setting, isCopy: boolean, isAway = false): Markup {
  const name = (id: string | undefined) => id && (isCopy ? html`data-parity-id="${id}"` : html`id="${id}"`)
  const text = rowText(row)
  const value = row.value?.()
  const end = (value || row.valueId) && html`<span class="row-end" ${name(row.valueId)}>${value}</span>`
  const shared = html`data-setting="${row.id}" data-words="${row.words}" ${isAway && html`data-away hidden`}`
  if (isScreen(row)) {
    return html`<button type="button" class="row" ${name(row.row ?? `${row.id}-row`)} ${shared}>${text}${end}${icon('forward')}</button>`
  }
  if (row.toggle) {
    return html`<label class="row" ${name(row.id)} ${shared}>${text}<input type="checkbox" role="switch" class="switch" ${row.toggle.isOn() && html`checked`} /></label>`
  }
  if (row.choice) {
    return html`<label class="row" ${name(row.id)} ${shared}>${text}${choiceField(`${row.id}Choice`, row.choice.options, row.choice.get())}</label>`
  }
  return html`<button type="button" class="row${row.isDanger && ' danger'}" ${name(row.id)} ${shared}>${text}${end}${row.leads && icon('forward')}</button>`
}

/** What the rows do, wherever they stand. */
export function listenToRows(root: HTMLElement, open: (id: string) => void): void {
  const rowAt = (target: EventTarget | null) => {
    const id = (target as Element).closest<HTMLElement>('[data-setting]')?.dataset.setting
    return id === undefined ? undefined : settingNamed(id)
  }
  root.addEventListener('click', ({ target }) => {
    const row = rowAt(target)
    if (!row) return
    if (isScreen(row)) open(row.id)
    else if (row.press) void act(row, row.press)
  })
  root.addEventListener('change', ({ target }) => {
    const row = rowAt(target)
    if (!row || isScreen(row)) return
    const field = target as HTMLInputElement
    void act(row, () => (row.toggle ? row.toggle.set(field.checked) : row.choice?.set(field.value)), field)
  })
}

async function act({ title }: Setting, work: () => unknown, field?: Element): Promise<void> {
  await guard(`"${title}" in Settings`, async () => void (await work()), undefined)
  paintNow()
  // What was refused doesn't stay in its field.
  if (field) settleField(field)
}
