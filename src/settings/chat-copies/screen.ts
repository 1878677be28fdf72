/*
 * Draws the settings screen on which the user picks where chat copies go, and carries out what its
 * rows and buttons ask for through the entries of `presses`. A draw reads the stored place afresh,
 * so nothing about the place is kept here; only `said`, the outcome of the last press, lives in
 * the module. The three choosers first make sure that the place can be used and then meet in
 * `chosenNow`, which stores it and starts copying what is outstanding. A chooser that fails leaves
 * the stored place as it was and puts the reason into `said`.
 */
import { switchChat } from '#chats/chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { isDesktop19 } from '#kit/screen-size'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'
import { appNames } from '#rules/app-names'
import {
  type Backend,
  type Folder,
  type LastWrite,
  type Place,
  SELFCHAT_BACKEND_LABEL160,
  saveSelfChatPlace160,
  selfChatPlace160,
  selfChatPutLocalHandle160,
} from '#settings/chat-copies/place'
import { catchUp } from '#settings/chat-copies/write-copies'

/** What has just come of a press. It goes with the screen. */
let said = ''

/**
 * Dropbox carries no remark because its keeper uploads files of every kind, whereas the one for
 * Drive passes over what isn't text.
 */
const rows = {
  local: { about: 'This site sees only that folder; nothing is uploaded.', icon: 'folder' },
  gdrive: { about: 'Texts only; pictures stay here.', icon: 'folder' },
  dropbox: { about: undefined, icon: 'folder' },
} as const

function placeRow(backend: Backend, place: Place): Markup {
  const row = { ...rows[backend], title: SELFCHAT_BACKEND_LABEL160[backend] }
  const isHere = place.on && place.backend === backend
  if (backend !== 'local') {
    return actionRow({
      ...row,
      press: 'chooseOnline',
      id: backend,
      value: isHere ? 'Connected' : `Choose ${row.title}`,
    })
  }
  // Without a folder picker the row stays as plain text with no press, and the reason is given to
  // the group by `draw`.
  if (whyNoFolder()) return textRow(row)
  return actionRow({ ...row, press: 'choose', value: isHere ? 'Change folder' : 'Choose a folder' })
}

export function draw(): Markup {
  const place = selfChatPlace160()
  // Both are asked, since reading the place turns an unknown backend into null but leaves `on` as
  // it was stored.
  const isChosen = place.on && place.backend !== null
  const missing = whyNoFolder()
  return html`
    <section class="setting-group">
      <p>A copy of each chat is kept in the place you choose.</p>
      <p>${statusLine(place)}${isChosen && place.lastWrite && ` ${lastWriteLine(place.lastWrite)}`}</p>
      <p id="selfChatMsg160" role="status">${said}</p>
    </section>
    ${settingGroup(
      'Where chats live',
      (['local', 'gdrive', 'dropbox'] as const).map((backend) => placeRow(backend, place)),
      missing,
    )}
    <p class="setting-note">Coming soon: OneDrive — it can't hold them yet.</p>
    ${
      isChosen &&
      html`<div class="setting-buttons">
        ${place.lastWrite?.ok === false && html`<button type="button" class="button primary" data-press="again">Try again</button>`}
        <button type="button" class="button" data-press="stop">Stop saving here</button>
      </div>`
    }
    ${listOfChats(isChosen)}`
}

export const presses = {
  choose: chooseSelfChatLocal160,
  // Two rows share this press, and the backend they pass as id tells them apart. Any id but gdrive
  // ends up at Dropbox, so a further online place needs its own case here.
  chooseOnline: (id: string) => (id === 'gdrive' ? chooseSelfChatDrive160() : chooseSelfChatDropbox160()),
  again: () => catchUp(),
  stop() {
    // Saving without an argument writes the defaults, which also forgets the Drive folder's id and
    // the list of unfinished chats. The chats keep their own record of where their copy lies.
    saveSelfChatPlace160()
    said = 'Stopped — new chats stay in this browser. Your folders were left where they are.'
  },
  open(id: string) {
    switchChat(id)
    late.closeSettings76?.()
  },
}

export function closed(): void {
  said = ''
}

/** Nothing where a folder can be chosen. */
function whyNoFolder(): string {
  // The order matters: browsers also hide the picker on pages that aren't secure, so that cause is
  // ruled out before the browser itself is blamed.
  if (window.showDirectoryPicker) return ''
  if (!isSecureContext) {
    return 'Browsers open folders only for pages that came by https, or from the same computer.'
  }
  return `This browser can't pick a folder — use Chrome or Edge${isDesktop19() ? '' : ' on a computer'} to choose one.`
}

function statusLine({ on, backend, folderName }: Place): string {
  if (!on || !backend) return 'No place chosen yet. Pick where your chats live.'
  // The label now stands inside a sentence: for a local folder called Notes this gives "Saving new
  // chats to a folder on this computer — Notes." Names such as Google Drive don't begin with "A "
  // and stay unchanged.
  const where = SELFCHAT_BACKEND_LABEL160[backend].replace(/^A /, 'a ')
  return `Saving new chats to ${where}${folderName ? ` — ${folderName}` : ''}.`
}

const time = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/**
 * With 2 artifacts and 1 skipped, the time is followed by "2 file(s) in artifacts. 1 file(s) could
 * not be saved to Drive." A count of zero adds no sentence.
 */
function lastWriteLine({ ok, at, error, artifacts, skipped }: LastWrite): string {
  if (!ok) return `Couldn't save just now — ${error || 'try again.'} Your chats are still in this browser.`
  const beside = artifacts > 0 ? ` ${artifacts} file(s) in artifacts.` : ''
  return `Last saved ${time.format(at)}.${beside}${skipped > 0 ? ` ${skipped} file(s) could not be saved to Drive.` : ''}`
}

function listOfChats(isChosen: boolean): Markup {
  const chats = Object.values(state.chats)
    .filter(({ selfChat160 }) => selfChat160)
    .sort((one, other) => other.updated - one.updated)
  const found = chats.map(({ id, title, selfChat160 }) => {
    const value = selfChat160?.backend && SELFCHAT_BACKEND_LABEL160[selfChat160.backend]
    // The key `value` is left out altogether when the chat's record names no backend.
    return actionRow({ title: title || 'Untitled chat', press: 'open', id, ...(value && { value }) })
  })
  const none = isChosen
    ? 'Nothing here yet — new chats are copied once you start one.'
    : 'Your chats show up here once they have somewhere to live.'
  return html`<section class="setting-group">
    <h2>Chats that are copied</h2>
    ${isChosen && found.length > 0 ? html`<div class="rows">${found}</div>` : html`<p class="setting-note">${none}</p>`}
  </section>`
}

async function chooseSelfChatLocal160(): Promise<void> {
  said = ''
  if (!window.showDirectoryPicker) return
  let chosen: Folder
  try {
    // Browsers open the picker only shortly after a user's press, so nothing may be awaited before
    // this call. The id lets the browser start where it was last used for this purpose.
    chosen = await window.showDirectoryPicker({ mode: 'readwrite', id: 'vexora' })
  } catch {
    // The user has thought better of it.
    return
  }
  try {
    // The folder is stored before the place is changed. The other way round, a failure here would
    // leave a place that claims a folder nobody can open.
    await selfChatPutLocalHandle160(chosen)
  } catch {
    said = 'The folder could not be kept — try again.'
    return
  }
  chosenNow({ backend: 'local', folderName: chosen.name || 'folder' })
}

function chosenNow(where: Partial<Place>): void {
  // Everything else about the former place falls back to the defaults, including its last write.
  // The Drive id survives so that a return to Drive finds the same folder, and the unfinished
  // chats so that `catchUp` still knows them.
  const { driveFolderId, unfinished } = selfChatPlace160()
  saveSelfChatPlace160({ driveFolderId, unfinished, ...where, on: true, chosenAt: Date.now() })
  // What a place that was lost has missed.
  void catchUp()
}

async function chooseSelfChatDrive160(): Promise<void> {
  const place = selfChatPlace160()
  // Set ahead of the check so that the early return leaves it standing; past that, the outcome
  // replaces it.
  said = 'Your chats are copied to Google Drive already.'
  if (place.on && place.backend === 'gdrive' && place.driveFolderId) return
  const { selfChatDriveRoot160 } = await import('#settings/chat-copies/to-drive-or-dropbox')
  const root = await selfChatDriveRoot160(place)
  said = root.ok ? '' : `${root.error} Connect Google Drive in Settings → ${appNames.services} first.`
  // While another place is chosen, `selfChatDriveRoot160` doesn't store the id it found, so it has
  // to be handed on here.
  if (root.ok) chosenNow({ backend: 'gdrive', driveFolderId: String(root.result) })
}

async function chooseSelfChatDropbox160(): Promise<void> {
  const place = selfChatPlace160()
  said = 'Your chats are copied to Dropbox already.'
  if (place.on && place.backend === 'dropbox') return
  const { selfChatDropboxRoot } = await import('#settings/chat-copies/to-drive-or-dropbox')
  const root = await selfChatDropboxRoot()
  said = root.ok ? '' : `${root.error} Connect Dropbox in Settings → ${appNames.services} first.`
  // The path is stored because it may be the second name, taken when a folder with the first one
  // is shared.
  if (root.ok) chosenNow({ backend: 'dropbox', dropboxPath: String(root.result) })
}
