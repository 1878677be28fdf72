import { switchChat } from '#chats/chat'
import { findChats } from '#chats/lists/search'
import { messageKey } from '#chats/message'
import { otherNamed } from '#chats/other-chat-named'
import { cameFromOthers, holdsOthersWords, withoutPasted } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import {
  type ChatExcerpts,
  isCalledSo,
  isSaidWhole,
  listChats103,
  type MemoryMatches,
  memorySearch103,
  readChat103,
  resolveChat103,
  speaksOf,
  speaksOfKind,
  type Unresolved,
} from '#chats/told-of-other-chats'
import { withoutSecrets } from '#chats/writing/secrets.soon'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { isTemporary } from '#core/temporary'
import { allChats, wholeChat } from '#core/whole-chats'
import { userZone } from '#core/zone'
import { cut, quoted, textOf } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'

/** A tool by which the model looks at other chats and at the memory. */
export interface ChatTool {
  description: string
  parameters: Record<string, { type: string; description: string }>
  /** Without these arguments the tool does not run. */
  required: string[]
  run(call: Record<string, unknown>, chatId: string): ToolReport | Promise<ToolReport>
}

export interface ToolReport {
  /** The line that the user sees under the answer. */
  step: string
  /** What the model gets. */
  output: string
  /** For the log of the turn: what was asked and what came of it. */
  row?: { input: string; outcome: string }
  /** What it was told of what was said in other chats. */
  recalled?: readonly Message[]
}

const whichChat = { type: 'string', description: 'The chat id, exact title, or unique title prefix' }

export const chatTools: Readonly<Record<string, ChatTool>> = {
  list_chats: {
    description:
      "List the user's chats by title — id, title, message count, when last updated. Returns titles and counts only, never message content. Use only when the user explicitly asks about another chat or about their chats in general.",
    parameters: {},
    required: [],
    run: listChats,
  },
  read_chat: {
    description:
      'Read excerpts from one chat by its id or title — the last messages, capped, never the whole transcript. Use only when the user explicitly asks for something from another chat. When several chats share a title, say so and ask which one.',
    parameters: {
      chat: whichChat,
      count: { type: 'number', description: 'How many recent messages to read (1-20, default 10)' },
    },
    required: ['chat'],
    run: readChat,
  },
  instruct_chat: {
    description:
      'Send a message to another chat so it runs there as a background turn and its reply lands in that chat. Use only when the user explicitly asks to tell, ask or instruct another chat. Never use it for the chat you are already in — answer here instead.',
    parameters: { chat: whichChat, text: { type: 'string', description: 'The message to run in that chat' } },
    required: ['chat', 'text'],
    run: instructChat,
  },
  memory_search: {
    description:
      'Search what Vexora remembers and past conversations for a fact or topic. Returns two separate blocks: facts remembered, and excerpts from past conversations. By default it searches only the current chat\'s conversations; use scope "all" only when the user explicitly asks to search everywhere or all chats. When nothing matches, say so plainly — never invent a memory.',
    parameters: {
      query: { type: 'string', description: 'The fact or topic to search for' },
      scope: {
        type: 'string',
        description:
          '"current" (the default: this chat only) or "all" (every chat, only when the user asked for everywhere)',
      },
    },
    required: ['query'],
    run: searchMemory,
  },
}

/** What was said in a temporary chat stays there, also while the page still holds it. */
function chatsFor(chatId: string): Readonly<Record<string, Chat>> {
  return Object.fromEntries(
    Object.entries(state.chats).filter(([id, chat]) => !(isTemporary(chat) || chat.deletedAt) || id === chatId),
  )
}

async function listChats(_: Record<string, unknown>, chatId: string): Promise<ToolReport> {
  for (const { id } of listChats103(chatsFor(chatId))) await wholeChat(id)
  const rows = listChats103(chatsFor(chatId))
  // Whoever has shared a chat has given it its title, and where a mail was read, the model that names it had read that.
  const titledByOthers = rows
    .flatMap(({ id }) => state.chats[id] ?? [])
    .some((one) => cameFromOthers(one) || holdsOthersWords(one))
  const chat = state.chats[chatId]
  if (chat && titledByOthers) chat.othersRead = true
  const lines = rows.map(
    ({ id, title, messages, archived }, index) =>
      `${index + 1}. ${title} (id: ${id}, ${messages} messages${archived ? ', archived' : ''})`,
  )
  return {
    step: rows.length > 0 ? '✓ Listed your chats' : '✕ No chats to list',
    output: block('list_chats', lines.join('\n') || 'No chats found.'),
    row: { input: '', outcome: rows.length > 0 ? `${rows.length} chats` : 'none' },
  }
}

async function readChat(call: Record<string, unknown>, chatId: string): Promise<ToolReport> {
  const reference = textOf(call.chat)
  const meant = resolveChat103(chatsFor(chatId), reference)
  if (!meant.error) await wholeChat(meant.id)
  const found: ChatExcerpts = readChat103(chatsFor(chatId), reference, { count: call.count })
  if (found.error) return unresolved('read_chat', reference, found)
  takeOver(chatId, [found.chatId])
  const excerpts = found.excerpts.map(
    ({ role, text, isShared }) => `[${role}${isShared ? `, ${ofShared}` : ''}] ${withoutSecrets(text)}`,
  )
  return {
    step: `✓ Read "${quoted(found.title)}"`,
    output: block(`read_chat "${found.title}"`, excerpts.join('\n\n') || 'That chat has no messages to read.'),
    recalled: state.chats[found.chatId]?.messages,
    row: { input: cut(reference, 60), outcome: `${excerpts.length} excerpts` },
  }
}

const ofShared = 'maybe somebody else, in a chat that was shared or imported'

/** Whose words stand in one chat stand in the other then. */
function takeOver(chatId: string, from: readonly string[]): void {
  const [chat, sources] = [state.chats[chatId], from.flatMap((id) => state.chats[id] ?? [])]
  if (chat && sources.some(holdsOthersWords)) chat.othersRead = true
  if (chat && sources.some(isPrivateTalk)) chat.accountsRead = true
}

/** These are the model's words: a page that steers it must not be able to say yes in the user's name. */
async function sendTo(id: string, text: string, from: Chat | undefined): Promise<boolean> {
  await wholeChat(id)
  // What a mail wants told there is done there after a question alone.
  const whose = from && holdsOthersWords(from) && !isSaidBy(from, text) ? 'unknown' : 'typed'
  const start = () => late.sendBackground81?.(id, text, null, [], 'proactive', whose) ?? false
  return guard('Sending to another chat', start, false)
}

/** The same for a model that has no tools. Null where no other chat, or several, are called like that. */
export async function tellChat(reference: string, text: string, from: Chat): Promise<{ isSent: boolean } | null> {
  const found = resolveChat103(chatsFor(from.id), reference)
  return found.error || found.id === from.id ? null : { isSent: await sendTo(found.id, text, from) }
}

/** "Open the chat about Lisbon": its title, and null where no other chat is meant, or several are. */
export async function openOther(reference: string, from: Chat): Promise<string | null> {
  const called = resolveChat103(chatsFor(from.id), reference)
  const isNamed = !called.error && (called.id === reference.trim() || isCalledSo(called.chat, reference))
  const id = isNamed ? called.id : await speakingOf(reference, from)
  if (!id || id === from.id) return null
  switchChat(id)
  return state.chats[id]!.title
}

/** The only one with that in its title, as "Leek soup" has the soup, or else the only one where it was said. */
async function speakingOf(what: string, from: Chat): Promise<string | undefined> {
  const isOther = ({ id }: Chat) => id !== from.id && Object.hasOwn(chatsFor(from.id), id)
  const word = what.trim().toLowerCase()
  const titled = Object.values(state.chats).filter((chat) => word !== '' && isOther(chat) && isCalledSo(chat, what))
  if (titled.length > 0) return titled.length === 1 ? titled[0]!.id : undefined
  await allChats()
  const { titles, latest } = findChats(what)
  const [one, ...more] = [...titles, ...latest].filter(({ chat }) => isOther(chat) && speaksOf(chat, what))
  if (one || /\s/.test(word)) return more.length === 0 ? one?.chat.id : undefined
  // "Kuchen" is also what was said of an "Apfelkuchen".
  const [kind, ...others] = Object.values(state.chats).filter((chat) => isOther(chat) && speaksOfKind(chat, word))
  return others.length === 0 ? kind?.id : undefined
}

/** Whether the user has written all of these words in the message that is answered. */
function isSaidBy({ messages }: Chat, text: string): boolean {
  const message = messages.findLast(({ role }) => role === 'user')
  const own = message ? withoutPasted(message).toLowerCase() : ''
  return (text.toLowerCase().match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? []).every((word) => own.includes(word))
}

/** A mail that was read here may want something told there. */
function isWanted(chatId: string): boolean {
  const chat = state.chats[chatId]
  const message = chat?.messages.findLast(({ role }) => role === 'user')
  // Two chats that tell each other what to do would never come to an end.
  if (message?.origin107 === 'proactive') return false
  return !chat || !message || !holdsOthersWords(chat) || otherNamed(withoutPasted(message), chat)
}

async function instructChat(call: Record<string, unknown>, chatId: string): Promise<ToolReport> {
  const [reference, text] = [textOf(call.chat), textOf(call.text)]
  const found = resolveChat103(chatsFor(chatId), reference)
  if (found.error) return unresolved('instruct_chat', reference, found)
  if (found.id === chatId) {
    const output = 'That chat is the one you are already in — answer here instead of sending it to itself.'
    return { step: '✕ That chat is this one', output: block('instruct_chat', output) }
  }
  if (!isWanted(chatId)) {
    const output = 'Not sent: the user has named no other chat in this message.'
    return { step: '✕ Not sent to another chat', output: block('instruct_chat', output) }
  }
  const sent = await sendTo(found.id, text, state.chats[chatId])
  const title = found.chat.title || 'that chat'
  return {
    step: sent ? `✓ Sent to "${quoted(title)}"` : `✕ Could not send to "${quoted(title)}"`,
    output: block(
      'instruct_chat',
      sent
        ? `Sent to "${title}" — it runs there as a background turn and its reply lands in that chat.`
        : `That message could not be started in "${title}" right now — the composer may be busy, or a turn is already running there.`,
    ),
    row: { input: cut(text, 60), outcome: sent ? 'sent' : 'not sent' },
  }
}

async function searchMemory(call: Record<string, unknown>, chatId: string): Promise<ToolReport> {
  const query = textOf(call.query)
  if (call.scope === 'all') await allChats()
  const { facts, factMeta72: factMeta } = state
  const chats = chatsFor(chatId)
  const found = memorySearch103({ query, facts, factMeta, chats, scope: textOf(call.scope), currentChatId: chatId })
  const header = `memory_search "${query}"`
  if (found.noMatch) {
    const output = 'No match in memory or past conversations. Say so plainly — never invent a memory.'
    return { step: '✓ Searched memory — no match', output: block(header, output) }
  }
  takeOver(
    chatId,
    found.conversations.map((one) => one.chatId),
  )
  const count = found.facts.length + found.conversations.length
  return {
    step: `✓ Searched memory — ${count} ${count === 1 ? 'match' : 'matches'}`,
    output: block(header, matchesAsText(found)),
    recalled: messagesOf(found),
    row: {
      input: cut(query, 60),
      outcome: `${found.facts.length} facts, ${found.conversations.length} conversations`,
    },
  }
}

/** For a question about what was said before, also where a model can call no tools. */
export async function searchOtherChats(
  query: string,
  chatId: string,
): Promise<{ output: string; isFound: boolean; isWhole: boolean; told: readonly Message[]; title?: string }> {
  await allChats()
  const { facts, factMeta72: factMeta } = state
  const { [chatId]: _, ...chats } = chatsFor(chatId)
  const found = memorySearch103({ query, facts, factMeta, chats, scope: 'all', currentChatId: null })
  const ids = found.conversations.map((one) => one.chatId)
  takeOver(chatId, ids)
  const [first] = found.conversations
  return {
    output: block('earlier chats', matchesAsText(found)),
    isFound: ids.length > 0,
    isWhole: isSaidWhole(query, chats),
    told: messagesOf(found),
    ...(first && { title: first.title }),
  }
}

/** Each with what was answered to it. */
const messagesOf = ({ conversations }: MemoryMatches): Message[] =>
  conversations.flatMap(({ chatId, excerpts }) => {
    const messages = state.chats[chatId]?.messages ?? []
    const places = excerpts.map(({ msgId }) => messages.findIndex((message) => messageKey(message) === msgId))
    return places.flatMap((at) => (at < 0 ? [] : messages.slice(at, at + 2)))
  })

function matchesAsText({ facts, conversations }: MemoryMatches): string {
  const known = facts.map(({ text, source }) => `- ${withoutSecrets(text)} (from: ${source})`)
  const said = conversations.map(({ title, excerpts }) =>
    [
      `"${title}":`,
      ...excerpts.flatMap(({ role, text, at, answer, isShared }) => {
        const who = isShared ? `, ${ofShared}` : role === 'user' ? '' : ', you'
        return [
          `  - ${dayText(partsIn(at, userZone()))}${who}: ${withoutSecrets(text)}`,
          ...(answer ? [`    ${isShared ? 'Answered there' : 'You answered'}: ${withoutSecrets(answer)}`] : []),
        ]
      }),
    ].join('\n'),
  )
  const none = '(none)'
  return `Facts remembered:\n${known.join('\n') || none}\n\nPast conversations:\n${said.join('\n') || none}`
}

function unresolved(tool: string, reference: string, { error, matches }: Unresolved): ToolReport {
  const asked = `"${cut(reference, 40)}"`
  if (error === 'not-found') {
    const output = `No chat matches "${reference}". Ask the user which chat they mean.`
    return { step: `✕ No chat matches ${asked}`, output: block(tool, output) }
  }
  const names = matches.map((id) => state.chats[id]?.title || id).join(', ')
  const output = `Several chats match "${reference}": ${names}. Ask the user which one they mean.`
  return { step: `✕ Several chats match ${asked}`, output: block(tool, output) }
}

/** The form in which a model gets what one of its calls has brought. */
export function block(header: string, body: string): string {
  return `[TOOL OUTPUT — ${header}]\n${body}`
}
