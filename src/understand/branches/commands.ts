import { ensureConversationState20, type PendingCommand, transitionConversationState20 } from '#builder/conversation'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { execBase76, sessionNode84 } from '#relay/nodes'
import { intentTextOf } from '#rules/asks/turn-text'
import { jobEvent } from '#rules/builds/job-states'
import { isRecord } from '#rules/record'
import { cut } from '#rules/text'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { setFeedLive83 } from '#talk/progress'
import { nothingDone, say } from '#talk/say'
import { lastUserMessage20, markSendState20 } from '#talk/send-label'
import { codeIn, detectRunIntent, inlineCommand23, isRealCommandToken20, withoutFile } from '#tools/code-to-command'
import { asCode, runApprovedTerminal20 } from '#tools/commands/approved'
import {
  deletesNamedFiles,
  execConsentAlways20,
  terminalApprovalKey20,
  terminalDanger20,
} from '#tools/commands/needs-a-yes'
import { isSandboxed, whyNoCommands } from '#tools/commands/place'
import { isLive, sessionGet84 } from '#tools/commands/record'
import { refusedIn } from '#tools/commands/what-never-runs'
import { type ToolsSays, toolsSays } from '#tools/says'
import { skillKey } from '#tools/skill-names'
import { commandAsked, commandIn, orderedRun } from '#understand/typed-command'
import { isQuestion, saysNo, saysThanksAlone } from '#wishes/answers'
import { is, said, says } from '#wishes/said'

const validMs = 90_000

/** Shows the command and where it would run. It runs at once when the user has typed it, and otherwise after a yes. */
export async function showCommand(asked: Asked): Promise<Outcome> {
  const { chat, fromUser } = asked
  const words = toolsSays(chat)
  const command = commandOf(asked)
  if (!command) return say(chat, words('command.which'))
  const refused = refusedIn(chat, command)
  if (refused) return say(chat, refused)
  const deletes = terminalDanger20(command) === 'dangerous'
  const place = sessionNode84() ?? execBase76()
  // Where a command is the user's own, it could reach more than it shows.
  if (deletes && !isSandboxed(place) && !deletesNamedFiles(command)) return say(chat, words('command.broad'))
  const off = whyNoCommands()
  if (off) return say(chat, words('command.off', { why: off }))

  const pending = pendingOf(chat, command)
  const shown = shownText(pending, words)
  note(chat, 'ask', `Terminal approval: ${cut(command, 80)}`)
  if (!deletes && fromUser && execConsentAlways20() && isTyped(asked, command)) {
    settle(chat)
    // It stands above its output.
    return run(asked, pending)
  }
  settleSkill(chat)
  transitionConversationState20(chat, { pendingTerminal20: pending })
  await postAssistant20(chat, shown, { commandAsk: { hash: pending.hash } })
  return { handled: true }
}

/** A script or a snippet runs as it was sent: no model writes it down anew. */
function commandOf({ text, understanding, files }: Asked): string {
  const { command = '', source } = understanding.terminal ?? {}
  const given = source === 'none' ? '' : command.trim()
  return given && text.includes(given) ? given : (detectRunIntent(text, 'run', files)?.cmd ?? given)
}

function pendingOf(chat: Chat, command: string): PendingCommand {
  const cwd = ''
  const job = jobOf(chat)
  const project = job?.projectName || chat.title || ''
  // A yes holds for one place: a chat that has a shell, or can get one, runs its commands there.
  const target = isLive(sessionGet84(chat.id)) || sessionNode84() ? 'shell' : 'sandbox'
  const env = 'sandbox'
  const createdAt = Date.now()
  const hash = terminalApprovalKey20(command, cwd, project, target, env)
  const jobId = job?.jobId20 ?? null
  return { command, cwd, project, target, env, hash, createdAt, jobId, expiresAt: createdAt + validMs }
}

/** Without a build, the project is only the chat itself, which everybody sees. */
function shownText({ command, cwd, project, jobId }: PendingCommand, says: ToolsSays): string {
  return `${says('command.runs', { project: jobId ? project : '', folder: cwd })}\n\n${asCode(withoutFile(command))}`
}

/** Only what stands in the message by itself counts: a model may have read a command into it. */
function isTyped({ text, files, chat }: Asked, command: string): boolean {
  // Among the words of a pasted mail it is a stranger's. A command that was pasted alone is the user's order.
  const isWithin = (part: string) =>
    [command, codeIn(command).trim()].some(
      (one) => part.includes(one) && part.replace(/^```\w*|```$/g, '').trim() !== one,
    )
  if (lastUserMessage20(chat)?.pasted?.some(isWithin)) return false
  const own = intentTextOf(text)
  const whole = text.trim()
  const [, fence] = /```[\w-]*[ \t]*\r?\n(.*?)```/s.exec(text) ?? []
  const [, ordered] = /^(?:please\s+(?:actually\s+)?)?(?:run|execute)\s+(.*)$/is.exec(whole) ?? []
  return (
    orderedRun(text, files) === command ||
    inlineCommand23(text, own) === command ||
    fence?.trim() === command ||
    commandIn({ text, files, chat }) === command ||
    ([whole, ordered].includes(command) && isRealCommandToken20(command.split(/\s/, 1)[0]!))
  )
}

/** The user's answer to what was shown last. A yes holds for that, there, once, and a no is as good as the button. */
export async function answerCommand(asked: Asked): Promise<Outcome> {
  const { chat, text } = asked
  const pending = ensureConversationState20(chat).pendingTerminal20
  const words = toolsSays(chat)
  const card = commandAsked(chat, text)
  if (card && saysNo(text)) {
    settle(chat)
    settleSkill(chat)
    return say(chat, words('command.left'))
  }
  if (!card && !pending) return say(chat, words('command.noneWaits'))
  if (!mayAgree(text)) return nothingDone
  if (!card) return showAgain(chat, pending!)
  // Nothing else waits behind it.
  if (card.commandAsk?.hash !== pending?.hash) return approveSkill(asked)
  return approveShown(asked, pending!)
}

/** A model may take whatever is said for a yes. */
const mayAgree = (text: string) =>
  says(text, 'yes', 'run') &&
  !saysThanksAlone(text) &&
  !isQuestion(text) &&
  !is(said(text).pieces[0], 'no', 'not', 'mend')

/** "OK, run it", said after something else: nobody may remember what it was. */
async function showAgain(chat: Chat, pending: PendingCommand): Promise<Outcome> {
  settle(chat)
  transitionConversationState20(chat, { pendingTerminal20: { ...pending, expiresAt: Date.now() + validMs } })
  await postAssistant20(chat, shownText(pending, toolsSays(chat)), {
    commandAsk: { hash: pending.hash },
  })
  return { handled: true }
}

async function approveShown(asked: Asked, pending: PendingCommand): Promise<Outcome> {
  const { chat } = asked
  settleSkill(chat)
  const { command, cwd, project, target, env, hash, jobId, expiresAt } = pending
  const words = toolsSays(chat)
  const job = jobOf(chat)
  const refusals: [applies: boolean, event: string, line: string][] = [
    [!(expiresAt >= Date.now()), 'Terminal approval expired', words('command.expired')],
    [
      jobId !== null && jobId !== undefined && job?.jobId20 !== jobId,
      'Terminal approval was for another job',
      words('command.otherBuild'),
    ],
    [
      terminalApprovalKey20(command, cwd, project, target, env) !== hash,
      'Terminal approval no longer matches',
      words('command.otherCommand'),
    ],
  ]
  const refusal = refusals.find(([applies]) => applies)
  settle(chat, refusal ? 'no' : 'yes')
  if (refusal) {
    note(chat, 'deny', refusal[1])
    save()
    return say(chat, refusal[2])
  }
  save()
  return run(asked, pending)
}

async function run({ chat, files, generation }: Asked, pending: PendingCommand): Promise<Outcome> {
  // From here on nothing of the message has to be sent again, whatever becomes of the page.
  markSendState20(chat, lastUserMessage20(chat))
  note(chat, 'allow', `Terminal approved: ${cut(pending.command, 80)}`)
  setFeedLive83(toolsSays(chat)(pending.target === 'shell' ? 'command.inShell' : 'command.inSandbox'))
  await runApprovedTerminal20(chat, { ...pending, files }, generation)
  return { handled: true }
}

async function approveSkill({ chat }: Asked): Promise<Outcome> {
  const skill = chat.pendingSkill20
  if (!skill || !late.runSkill20) return say(chat, toolsSays(chat)('command.noneWaits'))
  const isValid = skill.at + validMs >= Date.now()
  settle(chat)
  settleSkill(chat, isValid ? 'yes' : 'no')
  save()
  if (!isValid) return say(chat, toolsSays(chat)('command.expired'))
  return late.runSkill20(skill.name, skill.argsText, chat, { isApproved: true })
}

function settleSkill(chat: Chat, answer: 'yes' | 'no' = 'no'): void {
  const skill = chat.pendingSkill20
  if (!skill) return
  chat.pendingSkill20 = null
  const card = chat.messages.findLast(({ commandAsk }) => commandAsk?.hash === skillKey(skill))?.commandAsk
  if (card) card.answer = answer
  save(chat)
}

/** Nothing waits any more, and the card that asked says what became of it. */
function settle(chat: Chat, answer: 'yes' | 'no' = 'no'): void {
  const { pendingTerminal20: pending } = ensureConversationState20(chat)
  if (!pending) return
  transitionConversationState20(chat, { pendingTerminal20: null })
  const card = chat.messages.findLast(({ commandAsk }) => commandAsk?.hash === pending.hash)?.commandAsk
  if (card) card.answer = answer
  save(chat)
}

/** For the button of a card. A press is a yes to just what stands there, so it never comes too late. */
export function renewCommand(chat: Chat, message: Message): boolean {
  const { pendingTerminal20: pending } = ensureConversationState20(chat)
  const skill = chat.pendingSkill20
  const { commandAsk: card } = message
  if (card) card.isPressed = true
  if (skill && card?.hash === skillKey(skill)) {
    const at = Date.now()
    chat.pendingSkill20 = { ...skill, at }
    card.hash = skillKey(chat.pendingSkill20)
    return true
  }
  if (!pending || pending.hash !== card?.hash) return declineCommand(chat, message)
  transitionConversationState20(chat, { pendingTerminal20: { ...pending, expiresAt: Date.now() + validMs } })
  return true
}

/** Also for a card whose command waits no more, since another was shown after it. */
export function declineCommand(chat: Chat, { commandAsk: card }: Message): false {
  if (ensureConversationState20(chat).pendingTerminal20?.hash === card?.hash) settle(chat)
  if (chat.pendingSkill20 && skillKey(chat.pendingSkill20) === card?.hash) settleSkill(chat)
  if (card) card.answer = 'no'
  save(chat)
  return false
}

interface Job {
  jobId20?: string | null
  projectName?: string
}
const jobOf = (chat: Chat): Job | null => (isRecord(chat.buildJob) ? (chat.buildJob as Job) : null)

function note(chat: Chat, type: 'ask' | 'allow' | 'deny', detail: string): void {
  jobEvent(jobOf(chat), type, detail, Date.now())
}
