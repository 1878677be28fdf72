import { createBeside, pinChat } from '#chats/chat'
import { toggleArchive103 } from '#chats/lists/archive'
import { addNamedProject, longestName } from '#chats/lists/projects'
import { longestTitle } from '#chats/lists/titles'
import { latestAnswer } from '#chats/messages/latest-answer'
import { placeCalled } from '#chats/messages/place-called'
import { otherNamed } from '#chats/other-chat-named'
import { postAssistant20 } from '#chats/post'
import { chatsSays } from '#chats/says'
import { sharePlace } from '#chats/sharing/share-place'
import { namedDevices } from '#core/devices'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { noteUndo } from '#kit/undo'
import { literal } from '#rules/language/literal'
import { cut, inQuotes } from '#rules/text'
import { saysOnly } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { is, type Piece, said, says } from '#wishes/said'
import { bareThing } from '#wishes/things'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

/** The new name, as in "to Holiday" and "in Urlaub um": "Rename the chat window to …" is about something else. */
const isName = (name: string) =>
  name === '' || /^["“„«\p{Lu}\p{Script=Han}]/u.test(name) || is(said(name).pieces[0], 'onto', 'becomes', 'within')

/** "to Holiday", "in Urlaub um" */
function nameIn(what: string): string {
  const { pieces, text } = said(what)
  const joins = (piece?: Piece) => is(piece, 'little') && is(piece, 'onto', 'becomes', 'within')
  const first = pieces.find((piece) => !joins(piece))
  const last = pieces.findLast((piece) => !joins(piece))
  return first && last
    ? cut(
        text
          .slice(first.start, last.end)
          .replace(/["“”„«»]/g, '')
          .trim(),
        longestTitle,
      )
    : ''
}

/** What can be done with a chat from within. Whoever deletes it would no longer see the answer. */
function changeIn({
  way = '',
  rename,
  pin,
  unpin,
  shelve = /archive|restore/i.test(way) ? way : '',
  what = '',
  name = nameIn(what),
}: Found): { name: string } | { pinned: boolean } | { archived: boolean } | null {
  if ((rename || way === 'rename') && name) return { name }
  if (shelve) return { archived: !/^(?:un|restore)/i.test(shelve) }
  if (pin || way === 'pin') return { pinned: true }
  return unpin || way === 'unpin' ? { pinned: false } : null
}

/** "Get this chat out of my way", and not "The conversation with my boss went well" */
const ofThisTalk = saying('thisChat')

const placeIn = ({ way = '', name = '' }: Found) => (way === 'move' && name ? placeCalled(name) : null)

/** Into a space that is there, with the way back. */
function moveInto(chat: Chat, { name, move }: NonNullable<ReturnType<typeof placeCalled>>): string {
  const { projectId, channel76 } = chat
  move(chat)
  noteUndo(inQuotes(name), () => {
    Object.assign(chat, { projectId, channel76 })
    save(chat)
  })
  return chatsSays(chat)('space.moved', { name })
}

/** Into the space of that name, which is made where there is none. */
function intoSpace(what: string, chat: Chat): string {
  // Each model reads it in each chat there, so it is a name, and not what a page may want to be done.
  const [first = ''] = what.split(/(?<=\p{L}{3})[.!?;](?=\s)|[。！？；\n]/u)
  const name = cut(bareThing(first), longestName)
  const place = placeCalled(name)
  if (place) return moveInto(chat, place)
  const id = addNamedProject(name)
  const { projectId } = chat
  chat.projectId = id
  save(chat)
  noteUndo(inQuotes(name), () => {
    delete state.projects[id]
    chat.projectId = projectId
    save(chat)
  })
  return chatsSays(chat)('space.made', { name })
}

/** "Make a folder for the garden and put this chat in it" is one order to many a model. To the top, or to a phone, no chat goes by that. */
const isNewSpace = ({ way, name = '' }: Found): boolean =>
  way === 'move' &&
  name !== '' &&
  !says(name, 'shelve', 'take', 'pin', 'up', 'topmost', 'lowest', 'gadget', 'device', 'site')

/** "New chat, please", and no new letter or list */
const isNew = ({ way = '', newly }: Found): boolean => newly !== undefined || /^(?:new|begin|start|open)/i.test(way)
/** A “Gespräch” may as well be an appointment. */
const newOne =
  /(?<!\p{L})(?:chat|conversation|unterhaltung|discussion|conversación|conversazione|conversa)(?!\p{L})|聊天|对话/iu

const isCopy = ({ way = '' }: Found): boolean => /^(?:copy|fork|duplicate|branch)/i.test(way)

/** With all that was said before that was ordered. It is open then, so it is told there too. */
async function copied(chat: Chat): Promise<string> {
  const order = chat.messages.findLastIndex(({ role }) => role === 'user')
  const id = order > 0 && (await late.forkChat129?.(chat.id, order - 1))
  if (!id) return chatsSays(chat)('way.one')
  const line = chatsSays(chat)('way.copied', { title: literal(state.chats[id]!.title) })
  await postAssistant20(state.chats[id]!, line)
  return line
}

async function opened(name: string, chat: Chat): Promise<string> {
  const title = await (await import('#chats/chat-tools')).openOther(name, chat)
  return chatsSays(chat)(title === null ? 'noChat' : 'way.open', { name: literal(title ?? name) })
}

/** "Archive the chat Holiday" is none of this one, while a model may call this one "current". */
const isOther = ({ which = '' }: Found, { title }: Chat) =>
  which !== '' &&
  !says(`${which} chat`, 'talk', 'chats') &&
  !saysOnly(which, 'it') &&
  which.toLowerCase() !== title.toLowerCase()

/** "Rename the chat Rent to Flat" is no order for this one. */
function beginsWithOther(name: string, here?: Chat): boolean {
  const said = name.replace(/^[^\p{L}\p{N}]+/u, '').toLowerCase()
  const isFirst = (title: string) => title.length > 2 && said.length > title.length && said.startsWith(title)
  return Object.values(state.chats).some(({ id, title }) => id !== here?.id && isFirst(title.trim().toLowerCase()))
}

/** Some models leave out which chat is meant: "rename | Holiday", "move | Work". */
function settles(found: Found): Found {
  const { way = '', which = '', name } = found
  const isName =
    /^(?:rename|move)$/i.test(way) && !name && !says(`${which} chat`, 'talk', 'chats') && !saysOnly(which, 'it')
  return isName ? { ...found, which: '', name: which } : found
}

/** "Delete all my chats" */
const isOfAll = (text: string) => says(text, 'chats', 'all')

const mostListed = 10
const latest = (): string =>
  Object.values(state.chats)
    .filter(({ messages, archived }) => messages.length > 0 && !archived)
    .sort((one, other) => other.updated - one.updated)
    .slice(0, mostListed)
    .map(({ title }) => `- ${literal(title)}`)
    .join('\n')

/** "Send the results to my phone", and not "My phone is slow" */
const speaksOfDevice = (message: string) =>
  says(message, 'gadget', 'device') && says(message, 'send', 'show', 'fresh', 'talk', 'reply')

export const wishes: Wish[] = [
  {
    name: 'tell',
    told: { chat: 'name of the other chat', what: 'what is to be said or asked there' },
    isThere: () => Object.keys(state.chats).length > 1,
    isNear: (chat, message) => otherNamed(message, chat),
    isMeant: (_, message, chat) => otherNamed(message, chat),
    isOwnAnswer: true,
    async act({ chat: name = '', what = '' }, chat) {
      // "Tell my home chat that": it has heard nothing of this one.
      const words = (pointsBack(what) && latestAnswer(chat)?.content) || what
      const told = await (await import('#chats/chat-tools')).tellChat(name, words, chat)
      return chatsSays(chat)(told ? 'toldChat' : 'noChat', { name, isSent: told?.isSent ?? false })
    },
  },
  {
    name: 'device',
    told: { device: 'which of the devices is to tell when this chat has an answer, or: any' },
    isThere: () => namedDevices().length > 1,
    names: () => namedDevices().map(({ name }) => name),
    isNear: (_, message) => speaksOfDevice(message),
    isMeant: (_, message) => speaksOfDevice(message),
    order: ({ device = '' }) => ({ intent: 'chat', device150: { target: device } }),
  },
  {
    name: 'chat',
    brief: '',
    settles,
    isNear: (_, message) => ofThisTalk.test(message),
    told: {
      way: 'new, open, list, rename, pin, unpin, move, archive, delete, copy: to go on in another way there, or share: a link to it',
      which: 'this chat, all chats, or the name of another',
      name: 'its new name, or the project that it is to go to',
    },
    signs: [
      ...['talk rename', 'talk moving', 'talk pin', 'talk unpin', 'talk shelve', 'talk take', 'talk pass'],
      ...['chats take', 'chats shelve'],
    ],
    sure: [
      'show chats',
      ...['rename talk what?', 'take talk', 'pin talk', 'unpin talk', 'shelve talk', 'take chats', 'shelve chats'],
      ...['= talk take asks', '= talk rename asks', '= talk shelve asks', '= talk pin asks'],
      ...['pass talk', '= talk pass asks', 'open/start/make? newly writing'],
    ],
    isSure: ({ what = '', place, newly }, clause, chat) =>
      isName(what) &&
      !beginsWithOther(what, chat) &&
      (newly === undefined || newOne.test(clause)) &&
      (place === undefined || says(clause, 'take', 'rename', 'shelve', 'pin', 'pass')) &&
      // "Who do you share this chat with?" asks what the app does.
      !/\b(?:do|did|will) you share\b/i.test(clause),
    // Then it only tells the way, and nothing is lost.
    needsNoOrder: ({ place, newly, show }) => (place ?? newly ?? show) !== undefined,
    reads: (found: Found) =>
      isNew(found) || (found.way !== undefined && changeIn(found) === null && placeIn(found) === null),
    makes: isCopy,
    isOwnAnswer: true,
    act(found, chat) {
      const words = chatsSays(chat)
      const asked = chat.messages.findLast(({ role }) => role === 'user')?.content ?? ''
      if (/^open/i.test(found.way ?? '') && isOther(found, chat)) return opened(found.which!, chat)
      if (isNew(found)) {
        createBeside()
        return words('way.new')
      }
      if (found.show || /^(?:list|show)/i.test(found.way ?? '')) return `${words('way.list')}\n${latest()}`
      const isShared = /share/i.test(found.way ?? '') || (found.way === undefined && says(asked, 'pass'))
      if (isShared && !changeIn(found)) return words('way.share', { place: sharePlace })
      const isDeleted = isToldAsOrder(asked) && (found.way ? /delete/i.test(found.way) : says(asked, 'take'))
      if (found.way !== 'move' && isOfAll(`${found.which ?? ''} ${asked}`)) {
        if (!isDeleted) return words('way.all')
        // This chat goes with them, so nobody waits here for the answer to that question.
        void late.clearAllChats76?.()
        return words('way.clear', { isAll: true })
      }
      if (isOther(found, chat)) return words('way.one')
      if (isDeleted) {
        void import('#chats/lists/delete-chat').then(({ deleteChat }) => deleteChat(chat.id))
        return words('way.clear', { isAll: false })
      }
      if (isCopy(found)) return copied(chat)
      const place = isOfAll(found.which ?? '') ? null : placeIn(found)
      if (place) return moveInto(chat, place)
      if (isNewSpace(found) && !isOfAll(found.which ?? '')) return intoSpace(found.name!, chat)
      const change = changeIn(found)
      if (!change) return words('way.one')
      const { title, pinned = false } = chat
      if ('name' in change) {
        chat.title = change.name
        noteUndo(inQuotes(change.name), () => {
          chat.title = title
          save(chat)
        })
        save(chat)
        return words('renamed', change)
      }
      if ('archived' in change) {
        if (change.archived !== Boolean(chat.archived)) toggleArchive103(chat.id)
        return words('archived', { isArchived: change.archived })
      }
      if (pinned !== change.pinned) {
        pinChat(chat.id)
        noteUndo(inQuotes(title), () => pinChat(chat.id))
      }
      return words(change.pinned ? 'pinned' : 'unpinned')
    },
  },
  {
    name: 'space',
    brief: 'folder for chats',
    told: { about: 'what the chats of a new space are about' },
    signs: ['space'],
    sure: ['aim? make space what'],
    // "Make a space about 2 cm wide" is said of a drawing.
    isSure: ({ what = '' }) => !says(what, 'amount') && !pointsBack(bareThing(what)),
    // "I want to make …"
    needsNoOrder: ({ aim }) => aim !== undefined,
    makes: () => true,
    isOwnAnswer: true,
    act: ({ about = '', what = about }, chat) => intoSpace(what, chat),
  },
]
