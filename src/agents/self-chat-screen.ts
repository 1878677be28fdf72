/*
 * Draws the settings screen on which the user picks a folder for copies of chats, and handles its
 * presses. `draw` reads the place and the chats afresh at each call, while `said` carries the
 * outcome of a press into the next drawing. Choosing a folder stores its handle, then records the
 * place, then starts the copying, in that order.
 */
import { catchUp } from '#agents/self-chat'
import {
  changePlace,
  type Folder,
  type LastWrite,
  type Place,
  SELFCHAT_BACKEND_LABEL160,
  saveSelfChatPlace160,
  selfChatPlace160,
  selfChatPutLocalHandle160,
} from '#agents/self-chat-place'
import { switchChat } from '#chats/chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { isDesktop19 } from '#kit/media'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'

/** What has just come of a press. It goes with the screen. */
let said = ''

const folder = {
  title: SELFCHAT_BACKEND_LABEL160.local,
  about: 'This site sees only that folder; nothing is uploaded.',
  icon: 'folder',
} as const

export function draw(): Markup {
  const place = selfChatPlace160()
  // Both are needed: `on` alone names no backend, and `statusLine` would have no label to show.
  const isChosen = place.on && place.backend !== null
  // Empty when a folder can be picked; otherwise the reason, which also turns the row into plain
  // text without a press.
  const missing = whyNoFolder()
  return html`
    <section class="setting-group">
      <p>A copy of each chat is kept in the place you choose.</p>
      <p>${statusLine(place)}${isChosen && place.lastWrite && ` ${lastWriteLine(place.lastWrite)}`}</p>
      <p id="selfChatMsg160" role="status">${said}</p>
    </section>
    ${settingGroup('Where chats live', [missing ? textRow(folder) : actionRow({ ...folder, press: 'choose', value: isChosen ? 'Change folder' : 'Choose a folder' })], missing)}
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
  // Goes through the chats still listed as unfinished. Coming from a press, it also gives the
  // browser grounds to ask for permission again.
  again: () => catchUp(),
  stop() {
    saveSelfChatPlace160()
    said = 'Stopped — new chats stay in this browser. Your folders were left where they are.'
  },
  open(id: string) {
    switchChat(id)
    late.closeSettings76?.()
  },
}

export function closed(): void {
  // The variable outlives the screen, so an old message would greet the user at the next opening.
  said = ''
}

/** Nothing where a folder can be chosen. */
function whyNoFolder(): string {
  // Browsers hide the picker from insecure pages too, so that cause is ruled out before the
  // browser itself is blamed.
  if (window.showDirectoryPicker) return ''
  if (!isSecureContext) {
    return 'Browsers open folders only for pages that came by https, or from the same computer.'
  }
  return `This browser can't pick a folder — use Chrome or Edge${isDesktop19() ? '' : ' on a computer'} to choose one.`
}

function statusLine({ on, backend, folderName }: Place): string {
  if (!on || !backend) return 'No place chosen yet. Pick where your chats live.'
  // The label stands in the middle of a sentence here, so a leading "A " becomes "a ".
  const where = SELFCHAT_BACKEND_LABEL160[backend].replace(/^A /, 'a ')
  return `Saving new chats to ${where}${folderName ? ` — ${folderName}` : ''}.`
}

/**
 * An undefined locale means the browser's own. Made once, as building a formatter costs far more
 * than using it.
 */
const time = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

function lastWriteLine({ ok, at, error, artifacts }: LastWrite): string {
  if (!ok) return `Couldn't save just now — ${error || 'try again.'} Your chats are still in this browser.`
  return `Last saved ${time.format(at)}.${artifacts > 0 ? ` ${artifacts} file(s) in artifacts.` : ''}`
}

function listOfChats(isChosen: boolean): Markup {
  // `writeOne` sets `selfChat160` once a chat has its folder. `Object.values` gives a new array,
  // so sorting leaves the state alone.
  const chats = Object.values(state.chats)
    .filter(({ selfChat160 }) => selfChat160)
    .sort((one, other) => other.updated - one.updated)
  const rows = chats.map(({ id, title }) => actionRow({ title: title || 'Untitled chat', press: 'open', id }))
  // Chats that have copies stay unlisted while no place is chosen, hence two wordings.
  const none = isChosen
    ? 'No Self Chat chats yet — new chats save here once you start one.'
    : 'Your chats show up here once they have somewhere to live.'
  return html`<section class="setting-group">
    <h2>Your Self Chats</h2>
    ${isChosen && rows.length > 0 ? html`<div class="rows">${rows}</div>` : html`<p class="setting-note">${none}</p>`}
  </section>`
}

async function chooseSelfChatLocal160(): Promise<void> {
  said = ''
  if (!window.showDirectoryPicker) return
  let chosen: Folder
  try {
    // Browsers open the picker only straight after a press, so nothing slow may be awaited before
    // this.
    chosen = await window.showDirectoryPicker({ mode: 'readwrite', id: 'vexora' })
  } catch {
    // The user has thought better of it.
    return
  }
  try {
    // Comes before the place is changed: if the handle can't be kept, the former place stays in
    // force.
    await selfChatPutLocalHandle160(chosen)
  } catch {
    said = 'The folder could not be kept — try again.'
    return
  }
  const folderName = chosen.name || 'folder'
  // The new `chosenAt` makes `note` drop results of writes begun for the former folder, and
  // clearing `isTold` lets a failure in this one be told.
  changePlace(() => ({ on: true, backend: 'local', folderName, chosenAt: Date.now(), lastWrite: null, isTold: false }))
  // What a folder that was lost has missed.
  void catchUp()
}
