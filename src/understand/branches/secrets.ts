import { codesMeant, withoutSlips } from '#chats/writing/mended-secret'
import type { Chat, Note } from '#core/records'
import { state } from '#core/state'
import { newestFiles } from '#files/attachment'
import { filesSays } from '#files/says'
import { change } from '#memory/change-with-undo'
import { thingIn } from '#memory/lists/lines-of-list'
import { liveNotes, type NoteRefusal, noteRefusals, titleOf, writeNote } from '#memory/notes/notes'
import { namesOpened, titleOfSecret } from '#memory/notes/secret-notes'
import { holdsWordsOfFile } from '#memory/records-for-question'
import { memorySays } from '#memory/says'
import { struck } from '#rules/safety/struck'
import { isOfBank } from '#rules/safety/told-secrets'
import { begunLarge } from '#rules/text'
import { settingsSays } from '#settings/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { findMessage } from '#talk/send-label'
import type { Dispatch } from '#talk/turn-record'
import { isSure } from '#understand/branches/which-record'
import { withCodesTold } from '#understand/codes-told'
import { isOfPaste } from '#understand/place-read'
import { understandSays } from '#understand/says'

/**
 * Puts what was struck out of the message into notes that no model is shown, one for each thing. `whole` is what a model has written of a message
 * before, with the code still struck out.
 */
export async function keepSecret(asked: Asked, name = '', whole = ''): Promise<Dispatch> {
  const { chat, text, said, generation } = asked
  if (isOfBank(text)) return say(chat, memorySays(said)('secretOfBank'))
  // "Save that" has none, and is said of the one before.
  const own = findMessage(chat, generation.messageId20)?.content
  const message = own?.includes(struck) ? own : text
  const sentences = text.split(/(?<=[.!])\s+|(?<=[。！])\s*|\n/).filter((part) => part.includes(struck))
  const parts = name ? [text] : sentences.flatMap(eachNamed)
  const each = parts.map((part) => {
    const codes = codesMeant(message, message.includes(part.trim()) ? part.trim() : message)
    return { title: name || titleOfSecret(withoutSlips(part)) || struck, text: [...new Set(codes)].join('\n') }
  })
  return keepTold(
    asked,
    whole && each[0]?.text ? [{ title: each[0].title, text: withCodes(whole, codesMeant(message)) }] : each,
  )
}

/** "Put the gate code on my packing list, ••••••": whoever reads the list asks for it, and the list stays one that models can change. */
export async function keepBesideList(asked: Asked, lines: string): Promise<string> {
  const told = lines.split('\n').flatMap((line) => {
    const [before = '', behind = ''] = line.split(struck)
    const code = withCodesTold(asked, line).slice(before.length, behind ? -behind.length : undefined)
    return line.includes(struck) ? { title: titleOfSecret(thingIn(line)), text: code === struck ? '' : code } : []
  })
  await keepTold(asked, told)
  return lines.replace(new RegExp(`\\s*[:=]?\\s*${struck}`, 'g'), '')
}

async function keepTold(asked: Asked, told: readonly Pick<Note, 'title' | 'text'>[]): Promise<Dispatch> {
  const { chat, said } = asked
  const words = memorySays(said)
  if (told.some((note) => !note.text)) return say(chat, words('secretLost'))
  const titles = told.map(({ title }) => title).join(', ')
  // "The alarm code is 4711 now" may be anybody's message, and the user's own code would be gone.
  const changed = told.find(({ title, text }) => (secretCalled(title)?.text ?? text) !== text)
  if (changed && isOfPaste(asked)) {
    const ask = understandSays(said)
    const question = ask('pasted.newSecret', { title: changed.title })
    if (!(await isSure(chat, 'pasted-secret', question, ask('pasted.replace'), ask('no'))))
      return say(chat, words('kept'))
  }
  const refusals: NoteRefusal[] = []
  const isKept = change(
    ['notes74'],
    () => (refusals.length > 0 ? '' : words('saved', { kind: 'note', title: titles })),
    () => refusals.push(...told.flatMap((note) => keep(note) ?? [])),
    undefined,
    said,
  )
  if (refusals[0]) return say(chat, words.retell('notNoted', noteRefusals[refusals[0]]))
  if (!isKept) return say(chat, words('notSaved', { kind: 'note' }))
  const locked = lockedIn(chat)
  const opens = locked && filesSays(said)('opensWhenAsked', { name: locked })
  return say(chat, [words('secretKept', { title: titles }), opens].filter(Boolean).join(' '))
}

function withCodes(text: string, codes: readonly string[]): string {
  const left = [...codes]
  return text.replaceAll(struck, () => left.shift() ?? struck)
}

/**
 * "The door code is •••••• and that of the gate ••••••": whoever asks for one wants no other. Two of one gym stay together, and so does "the wifi is ••••••,
 * password ••••••": apart, the password would be of nothing.
 */
function eachNamed(sentence: string): string[] {
  const nameOf = (part: string) => titleOfSecret(part.slice(0, part.indexOf(struck) + struck.length))
  const parts: string[] = []
  for (const part of sentence.split(behindSecret)) {
    if (parts.length > 0 && !namesOpened(nameOf(part))) parts.push(parts.pop() + part)
    else parts.push(part)
  }
  const names = new Set(parts.map(nameOf))
  return names.size === parts.length && !names.has('') ? parts : [sentence]
}
const behindSecret = new RegExp(`(?<=${struck})(?=.*${struck})`, 'u')

/** The file that was sent last, if nobody could open it: its password was meant for that, and helps nowhere but in the dialog. */
const lockedIn = (chat: Chat): string | undefined => newestFiles(chat).find(({ reason }) => reason === 'locked')?.name

const secretCalled = (name: string) =>
  liveNotes(state.notes74).find(({ isSecret, title }) => isSecret && title === name)

/** What stood there before makes room: a code that has changed opens nothing any more. */
function keep({ title, text }: Pick<Note, 'title' | 'text'>): NoteRefusal | null {
  const known = secretCalled(title)
  if (known) {
    Object.assign(known, { text, at: Date.now() })
    return null
  }
  const outcome = writeNote(state.notes74, { title, text }, Date.now())
  if ('refusal' in outcome) return outcome.refusal
  outcome.note.isSecret = true
  return null
}

/** What it says stands in the note alone: the message only knows which one it shows. */
export const showSecret = ({ chat, said }: Asked, note: Note): Promise<Dispatch> => {
  const title = titleOf(note)
  const ofFile = holdsWordsOfFile(`Note ${title}`) && { whence: begunLarge(settingsSays(said)('ofBackup')) }
  return say(chat, memorySays(said)('secretShown', { title }), { shownNote: note.id, ...ofFile })
}
