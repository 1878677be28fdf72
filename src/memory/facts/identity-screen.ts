import { takeToChat } from '#chats/chat'
import { state } from '#core/state'
import { downloadText } from '#files/downloads'
import { chooseFile } from '#kit/choose-file'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { findId } from '#kit/page'
import { change } from '#memory/change-with-undo'
import {
  applyIdentity,
  diffIdentityFiles103,
  exportedIdentity,
  type IdentityFiles,
  importedIdentity,
  longestFile,
  readIdentityFiles103,
  refusedFiles,
} from '#memory/facts/identity-files'
import { parseRename103 } from '#memory/facts/name-for-assistant'

const names = ['memory', 'soul', 'identity'] as const

/** What the fields were filled with: only what differs from it is the user's change. */
let shown: IdentityFiles | null = null

/** The fields hold a file that nobody has said yes to. */
let isOffered = false

export function draw(): Markup {
  if (!shown || !isWriting()) shown = readIdentityFiles103()
  const file = (name: (typeof names)[number], title: string, about: string, rows: number, placeholder = '') =>
    html`<label class="field"><span>${title}</span> <small>${about}</small>
      <textarea class="input" name="${name}" rows="${rows}" maxlength="${name === 'memory' ? null : longestFile[name]}" aria-label="${title}" placeholder="${placeholder}" dir="auto">${shown![name]}</textarea>
    </label>`
  return html`
    <form class="setting-form" id="identityForm103" data-key="files" data-submit="save">
      ${file('soul', 'Instructions', 'Vexora follows them in every chat.', 4, 'Explain step by step, and use metric units.')}
      ${file('identity', 'About you', 'What Vexora should always know.', 3, 'Your name, your work, what matters to you.')}
      <details>
        <summary>What Vexora remembers</summary>
        ${file('memory', 'Memory', 'One fact a line. Add a line to have it remembered, delete one to have it forgotten.', 8)}
      </details>
      <div class="setting-buttons">
        <button class="button primary">Save</button>
        <button type="button" class="button" data-press="exportFiles">Export</button>
        <button type="button" class="button" data-press="importFiles">Import…</button>
      </div>
    </form>
    <form class="setting-form" data-key="name" data-submit="rename">
      <label class="field"><span>Name</span> <small>What Vexora is called here. It changes with the message that this begins.</small>
        <span class="key-field"><input class="input" name="name" maxlength="40" placeholder="${state.assistantName76 || 'Vexo'}" aria-label="New assistant name" autocomplete="off" dir="auto" /><button class="button">Change name</button></span>
      </label>
    </form>`
}

/** Whoever leaves has written it to be followed, but for what a file has put there. The way back comes with it. */
export function closed(): void {
  if (!isOffered) return void (isWriting() && presses.save())
  isOffered = false
  settle()
}

const fields = () => Array.from(findId('identityForm103')?.querySelectorAll('textarea') ?? [])
const isWriting = () => fields().some((field) => field.value !== field.defaultValue)

function typed(): IdentityFiles {
  const texts = Object.fromEntries(fields().map(({ name, value }) => [name, value]))
  return { memory: '', soul: '', identity: '', ...texts }
}

export const presses = {
  save() {
    const saved = typed()
    const refusal = refusedFiles(saved)
    if (!shown || refusal) return void (refusal && notify20('action', refusal))
    isOffered = false
    const diff = diffIdentityFiles103(shown, saved)
    let words = ''
    const isKept = change(
      ['facts', 'factMeta72', 'formerFacts85', 'personas20', 'longTerm'],
      () => words,
      () => {
        words = applyIdentity(diff, state.currentChatId)
      },
    )
    if (!words) notify20('action', 'Nothing changed.')
    // The fields show what is kept now, and a refused line is gone from them with its reason told.
    if (isKept) settle()
  },
  /** As it's written now, saved or not. */
  exportFiles: () => downloadText(exportedIdentity(typed()), 'vexora-identity.json'),
  /** It's only put into the fields: what it would forget can be looked at before it is saved. */
  async importFiles() {
    const file = await chooseFile('application/json,.json')
    if (!file) return
    const found = importedIdentity(await file.text().catch(() => ''), typed())
    if (!found) return void notify20('action', 'That file has nothing for here. Choose one that was exported here.')
    isOffered = true
    // What it would have remembered lies folded away, and is to be seen.
    const folded = findId('identityForm103')?.querySelector('details')
    if (folded && found.memory !== typed().memory) folded.open = true
    for (const field of fields()) field.value = found[field.name as (typeof names)[number]]
    notify20('action', 'Look it over, then press Save.')
  },
  rename(_: string, form: HTMLElement) {
    const name = parseRename103({ name: String(new FormData(form as HTMLFormElement).get('name')) }, '')
    if (!name) return void notify20('action', 'Give me a name of 1 to 40 characters first.')
    takeToChat(`Change your name to ${name}`)
  },
}

function settle(): void {
  shown = readIdentityFiles103()
  for (const field of fields()) field.value = shown[field.name as (typeof names)[number]]
}
