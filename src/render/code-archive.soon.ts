/*
 * Packs the code blocks of one reply into a zip archive and offers it on a card at the end of the
 * row's content. Blocks are first merged into named members, which decide whether there is a card
 * at all and what the archive is called. Nothing is packed until the card is pressed. Download and
 * preview share one packing promise, and both take their contents through the same filter, so what
 * is looked at matches what is saved.
 */
import { vexoChatOfMsg70 } from '#chats/message'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { sanitizeZipName, zipNameFor76 } from '#files/archives/archive-name'
import { zipMemberName76 } from '#files/archives/member-name'
import { fmtBytes } from '#files/byte-size'
import { downloadBlob } from '#files/downloads'
import { libraries, loadZipReader20 } from '#files/libraries'
import { keptFromStrangers } from '#files/loads-from-whom'
import { paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { fileCard } from '#render/file-cards'
import { safely } from '#rules/text'

/** A code block of a reply. */
export interface CodeFile {
  /** As the reply calls it. */
  name: string | null
  /**
   * The block's label, which can also be a file's name such as "app.py", or "code" where the fence
   * had none.
   */
  language: string
  text: string
}

interface Member {
  name: string
  body: string
}

/**
 * An unnamed block whose label isn't listed here becomes a .txt file, Go code included.
 */
const endings: Readonly<Record<string, string>> = {
  javascript: 'js',
  python: 'py',
  html: 'html',
  css: 'css',
  json: 'json',
  typescript: 'ts',
  bash: 'sh',
  shell: 'sh',
}

/** Later code of the same name is its newer state; code without a name never replaces other code. */
export function membersOf(files: readonly CodeFile[]): Member[] {
  // A Map keeps the place of a key's first use, so newer text lands where the older one stood.
  const members = new Map<string, string>()
  for (const { name, language, text } of files) {
    // Dropping empty, "." and ".." parts keeps each path inside the archive and makes equal paths
    // meet: "../../x.sh" gives "x.sh", and "/src/./a.py" gives "src/a.py".
    const path = name
      ?.split('/')
      .filter((part) => !['', '.', '..'].includes(part))
      .join('/')
    // The own-key test matters for a label such as "constructor", which would otherwise find an
    // inherited function instead of an ending.
    members.set(path || unusedName(members, Object.hasOwn(endings, language) ? endings[language]! : 'txt'), text)
  }
  return Array.from(members, ([name, body]) => ({ name, body }))
}

function unusedName(members: ReadonlyMap<string, string>, ending: string): string {
  let name = `vexora-code.${ending}`
  // The first name has no number, so the second unnamed Python block is "vexora-code-2.py".
  for (let count = 2; members.has(name); count += 1) name = `vexora-code-${count}.${ending}`
  return name
}

/** Offers the code of a reply as one archive, below its text. */
export function addArchive(root: HTMLElement, message: Message, files: readonly CodeFile[]): void {
  const place = root.querySelector('.content')
  const members = membersOf(files)
  // A single file needs no archive, and a card that is already there makes a repeated call end
  // here.
  if (!place || members.length < 2 || root.querySelector('.project-zip-btn')) return

  const name = archiveName(message, members)
  const count = `${members.length} files`
  const holder = document.createElement('div')
  paint(holder, fileCard({ kind: 'zip', icon: 'archive', name, about: count, address: '', download: 'ready' }))
  const card = holder.firstElementChild!
  card.classList.add('project-zip-btn')

  let packed: Promise<Blob | null> | undefined
  const makeBlob = () => {
    // Presses during or after packing get the same promise. A null result is forgotten, so that
    // the next press tries again.
    packed ??= pack(members, message).then((blob) => {
      if (blob) card.querySelector('.file-card-sub')!.textContent = `${count} · ${fmtBytes(blob.size)}`
      else packed = undefined
      return blob
    })
    return packed
  }

  card.addEventListener('click', (event) => {
    // The row opens and saves files that have an address; this one is made here.
    event.stopPropagation()
    // The press may land on something inside the button, hence the search upwards.
    const button = (event.target as Element).closest<HTMLButtonElement>('[data-dl76]')
    if (button) return void download(button, name, makeBlob)
    void late.openFilePreview?.(name, null, message, () => undefined, {
      zipFiles: harmless(members, message),
      makeBlob,
    })
    // Packing starts along with the preview, so the card gets its size and a later download finds
    // the work begun.
    void makeBlob()
  })
  place.append(card)
}

function archiveName(message: Message, members: readonly Member[]): string {
  const manifest = members.find(({ name }) => /package\.json$/i.test(name))
  const read = safely<unknown>(() => JSON.parse(manifest?.body ?? ''), null)
  // A name on the message wins over the one in package.json. Without a manifest the empty text
  // fails to parse, and the name asked for is empty.
  const asked = message.projectZipName || (isRecord(read) && typeof read.name === 'string' ? read.name : '')
  return zipNameFor76({ userName: sanitizeZipName(asked) })
}

async function pack(members: readonly Member[], message: Message): Promise<Blob | null> {
  // The library has to be loaded before it is read on the next line; null tells the caller that
  // there is no archive.
  if (!(await loadZipReader20())) return null
  const { strToU8, zipSync } = libraries.zip!
  const files = harmless(members, message).map(({ name, body }) => [zipMemberName76(name), strToU8(body)])
  return new Blob([zipSync(Object.fromEntries(files))], { type: 'application/zip' })
}

/** Each can also be saved by itself. */
function harmless(members: readonly Member[], message: Message): Member[] {
  // Where no chat is found for the message, the bodies stay as they are.
  const chat = state.chats[vexoChatOfMsg70(message) ?? '']
  const textOf = ({ name, body }: Member) => (chat ? keptFromStrangers(body, name, chat, '').text : body)
  return members.map((one) => ({ ...one, body: textOf(one) }))
}

async function download(button: HTMLButtonElement, name: string, makeBlob: () => Promise<Blob | null>): Promise<void> {
  if (button.disabled) return
  button.disabled = true
  const saved = await guard(
    'Saving the code of a reply',
    async () => {
      const blob = await makeBlob()
      return blob && downloadBlob(blob, name)
    },
    null,
  )
  // A missing blob, a failed save and the guard's null all lack `ok`, so one notice serves them
  // all.
  if (!saved?.ok) notify20('fail', 'That download is no longer available — ask me to make the file again.')
  button.disabled = false
}
