import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { findMeant } from '#memory/find-record'
import { escapePattern } from '#rules/phrases'
import { findDevice150 } from '#rules/records/devices'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { understandSays } from '#understand/says'

/** The riders are loaded for most messages, and these words seldom needed. */
const browserWords = async (said: string) => (await import('#browser/says')).browserSays(said)

/** Where the results of a chat go. What else the message asks for is done as well. */
export async function chooseDevice({ text, chat, understanding }: Asked): Promise<Outcome> {
  const name = understanding.device150?.target
  if (!name) return null
  const isAll = understanding.intent === 'chat'
  const { list } = state.devices150
  const says = understandSays(chat)
  const [meant, ...others] = findMeant(
    list.map((device) => ({ ...device, title: device.name })),
    name,
  )
  // Nobody calls the phone by all that it is called: "Ann's old phone".
  const device = findDevice150(list, name) ?? (others.length === 0 ? meant : undefined)
  const isAny = name === 'any'
  if (isAny || device) {
    chat.deliverTo150 = device?.id
    save()
    const line = isAny ? says('anyDevice') : says('toDevice', { name: device!.name })
    return isAll ? say(chat, line) : null
  }
  // A small model fills in a device that the user never spoke of.
  if (!text.toLowerCase().includes(name.toLowerCase())) return null
  const devices = list.map((device) => `"${device.name}"`)
  const told = await say(chat, says('noDevice', { name, devices: devices.join(', ') }))
  return isAll ? told : null
}

export async function passCode({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { code } = understanding
  if (!code || !(await late.lvFeedCode74?.(chat.id, code))) return null
  forgetCode(chat, code)
  return say(chat, (await browserWords(said))('codePassed'))
}

/** The user was told that a code is used once and never kept. */
function forgetCode(chat: Chat, code: string): void {
  // "482 913" is the same code.
  const written = new RegExp(Array.from(code, escapePattern).join('[\\s-]?'), 'g')
  const hide = (text: string) => text.replace(written, '[sign-in code]')
  const message = chat.messages.findLast(({ role, content }) => role === 'user' && hide(content) !== content)
  if (message) message.content = hide(message.content)
  // A new chat is named after its first message.
  chat.title = hide(chat.title)
  // Both hold nothing but JSON, and the code may stand in any of their texts; in a time it stands by chance.
  const cleaned = <T>(record: T): T =>
    JSON.parse(JSON.stringify(record), (_, value) => (typeof value === 'string' ? hide(value) : value))
  if (chat.conv20?.lastUnderstanding20) chat.conv20.lastUnderstanding20 = cleaned(chat.conv20.lastUnderstanding20)
  if (chat.eventLog20) chat.eventLog20 = cleaned(chat.eventLog20)
  save()
}

export async function passAnswer({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { askAnswer = '', askChoice = null } = understanding
  if (!(await late.lvFeedAnswer76?.(chat.id, askAnswer, askChoice))) return null
  return say(chat, (await browserWords(said))('answerPassed'))
}

export async function renameTask({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { renameJobId = '', renameTitle = '' } = understanding.browser ?? {}
  const title = await late.lvRenameBrowserTask107?.(renameJobId, renameTitle)
  return title ? say(chat, (await browserWords(said))('renamed', { title })) : null
}

const waysOf = { connect: 'connect', remove: 'disconnect', list: 'list' } as const

/** What is read there the answering model finds out with its tools. */
export async function askService(asked: Asked): Promise<Outcome> {
  const { action, service, args } = asked.understanding.apiAsk88 ?? {}
  const { setReading, tendConnections } = await import('#understand/branches/connections')
  if (action === 'permission') return setReading(asked, service ?? '', args?.readTier)
  const way = action && Object.hasOwn(waysOf, action) && waysOf[action as keyof typeof waysOf]
  if (!way) return null
  const connection105 = { action: way, service: service ?? undefined }
  return tendConnections({ ...asked, understanding: { ...asked.understanding, connection105 } })
}

export async function askOwnModel({ chat, understanding }: Asked): Promise<Outcome> {
  const done = await late.handleVaultModelAsk87?.(chat, understanding)
  return done?.handled ? { handled: true } : null
}

/** The question about saved logins came in a broken form, so the model answers it from what there really is. */
export async function tellLogins(): Promise<Outcome> {
  const hosts = await guard('Reading the saved logins', async () => (await late.vaultHostsContext74?.()) ?? null, null)
  if (hosts) return { handled: false, vaultToolCtx: hosts }
  const vaultToolCtx =
    hosts === ''
      ? '[No saved logins are recorded — tell the user plainly, in your own words, that no logins are saved yet. Do not invent any saved login or account.]'
      : '[The saved-login vault could not be reached just now — say plainly you could not check it, and do not guess at what is saved.]'
  return { handled: false, vaultToolCtx }
}
