/*
 * Carries out a skill for a chat and posts what came of it. `runSkill20` sees to a generation
 * whose controller Stop can reach; then `run` takes the words past the veto, the check for secrets
 * and the usage line before the registry calls the skill. The skill returns an `Answer`: a text to
 * post, a question kept in `chat.pendingSkill20` until the user agrees, or `goesOn`. Writing a
 * file touches more shared state: the build's files, its undo record and the chat's log.
 */
import { checkpointStep20, logChatEvent20 } from '#chats/event-log'
import { holdsOthersWords } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { genEnd81, genStart, newestGeneration } from '#core/running'
import { save } from '#core/storage'
import { editUndoRecord } from '#rules/builds/undo-records'
import { pageStateLabel } from '#rules/pages/page-state'
import { normalizeUrl } from '#rules/pages/urls'
import { recordOf } from '#rules/record'
import type { GateDecision } from '#rules/safety/safety-gate'
import { normPath } from '#rules/safety/safety-gate'
import { messageOf, oneLine, shorten } from '#rules/text'
import { createSkillRegistry, type SkillRegistry } from '#rules/tool-declarations'
import { withoutFile } from '#tools/code-to-command'
import { asCode, fenced } from '#tools/commands/approved'
import { whyNoCommands } from '#tools/commands/place'
import { type RunResult, runInSandbox } from '#tools/commands/run'
import { guardArgs } from '#tools/guard/calls'
import { gateFetch20, gateRun20, gateWriteZip20 } from '#tools/may-run'
import { fetchPageRich88 } from '#tools/search/read-page'
import { isSkill, type SkillName, skillKey } from '#tools/skill-names'

/** What the user orders with "/name …": it runs here, and no model is asked. */
interface Skill {
  description: string
  /** What it does, with a place for each of its arguments. */
  body: string
  /** For whoever calls it without any. */
  usage: string
  /** Shown meanwhile. */
  doing?: string
  /**
   * By way of `runSkill20` the text holds more than white space, since blank words are answered
   * with the usage before.
   */
  run(text: string, now: Situation): Promise<Answer>
}

interface Situation {
  chat: Chat
  controller: AbortController
  /** The user has said yes to just this. */
  isApproved: boolean
}

/**
 * Told apart by the key that is present: `run` looks for `goesOn`, then for `asks`, and takes the
 * rest as a text to post.
 */
type Answer =
  | { text: string; fields?: Partial<Message> }
  | { asks: string }
  /** The message is answered like any other. */
  | { goesOn: true }

/**
 * The type demands an entry for each name in `skill-names`, so a name added there has to be given
 * its work here.
 */
const skills: Record<SkillName, Skill> = {
  'run-script': {
    description: 'Run a command in the sandbox.',
    body: 'Run a shell command in the execution sandbox.\n\n{{command}}',
    usage: 'Give me a command to run, for example: /run-script echo hello',
    doing: 'Running in the sandbox…',
    run: runScript,
  },
  'write-file': {
    description: 'Write a file into the open build.',
    body: 'Write a file into the open build.\n\n{{path}}\n{{content}}',
    usage: 'Give me a file path and its contents, for example: /write-file notes.txt\nhello',
    doing: 'Writing the file…',
    run: writeFile,
  },
  'render-doc': {
    description: 'Render Markdown as a document.',
    body: 'Render the given text as a document.\n\n{{text}}',
    usage: 'Give me something to render, for example: /render-doc # Hello',
    // A letter that was pasted behind it may end in a question.
    run: async (text, { chat }) => ({ text, fields: holdsOthersWords(chat) ? { tellsKept: true } : {} }),
  },
  'fetch-page': {
    description: 'Read a page and return its text.',
    body: 'Fetch a page and return its readable text.\n\n{{url}}',
    usage: 'Give me a page to read, for example: /fetch-page https://example.org',
    doing: 'Reading the page…',
    run: fetchPage,
  },
}

let registry: SkillRegistry | undefined

/**
 * Built on the first call and kept. Building also hands each skill's description and body to the
 * command docs, so this happens once.
 */
export function skillRegistry20(): SkillRegistry {
  registry ??= createSkillRegistry(
    Object.entries(skills).map(([name, { run, description, body }]) => {
      void late.r6SkillCommandDoc20?.(name, description, body)
      // The context is taken for a `Situation` without a check. `run` passes a copy of its own,
      // and another caller has to pass the same shape.
      return { name, complete: true, run: ({ text }, context) => run(String(text), context as unknown as Situation) }
    }),
  )
  return registry
}

/** Null when there is no such skill; otherwise whether the message is dealt with. */
export async function runSkill20(
  name: string,
  argsText: string,
  chat: Chat,
  { isApproved = false }: { isApproved?: boolean } = {},
): Promise<{ handled: boolean } | null> {
  // Also null for 'write-file' as long as `late` has no way to change files.
  if (!isSkill(name)) return null
  // Stop ends the work of the newest turn, so a run without a turn gets one.
  const running = newestGeneration(chat.id)
  // A turn that is already running is used as it is, so stopping that turn stops the skill too.
  const generation = running ?? genStart(chat.id)
  generation.doing = skills[name].doing
  try {
    return await run(name, argsText, { chat, isApproved, controller: generation.controller })
  } finally {
    // Cleared after an error as well, or the chat would go on showing work that has ended.
    generation.doing = undefined
    // Ends just what was started here; a turn that was running before goes on.
    if (!running) genEnd81(generation)
  }
}

const notNow = 'That call is not allowed right now'
const holdsSecret = 'It holds what looks like a password or a key, and those are not handed to any tool.'

async function run(name: SkillName, text: string, now: Situation): Promise<{ handled: boolean }> {
  const { chat } = now
  // A refusal is posted this way too and counts as handled, so the message is not answered a
  // second time.
  const post = async (line: string, fields?: Partial<Message>) => {
    await postAssistant20(chat, line, fields)
    return { handled: true }
  }
  // Asked before all else, so a forbidden skill does not even tell its usage.
  if (await isVetoed(name, text, chat.id)) {
    return post(`${notNow} — plan mode only allows file changes inside the plan directory.`)
  }
  // Comes before the words are stored as pending or handed to the registry, so what looks like a
  // secret gets into neither.
  const checked = guardArgs({ tool: name, text })
  if (!checked.ok) return post(`${checked.reason || `${notNow}.`} ${holdsSecret}`)
  const registry = skillRegistry20()
  if (!text.trim()) return post((await late.r6SkillUsage20?.(name, skills[name].usage)) || skills[name].usage)
  const result = await registry.run(name, { text, chatId: chat.id }, { ...now })
  if (!result.ok) {
    const { reason, guidance } = result
    return post(`The skill could not run: ${reason || 'unknown reason'}${guidance ? ` ${guidance}` : ''}`)
  }
  const answer = result.output as Answer
  if ('goesOn' in answer) return { handled: false }
  if (!('asks' in answer)) return post(answer.text, answer.fields)
  // The words are kept untrimmed, just as they were judged. The record has to be there before the
  // question is posted, because the key for its buttons is made from its name and time.
  chat.pendingSkill20 = { name, argsText: text, at: Date.now() }
  save()
  return post(answer.asks, { commandAsk: { hash: skillKey(chat.pendingSkill20) } })
}

async function isVetoed(tool: SkillName, text: string, chatId: string): Promise<boolean> {
  const hooks = late.r6HooksFor20?.()
  if (!hooks) return false
  // Only a write has a path to judge; the other skills send an empty one.
  const path = tool === 'write-file' ? pathIn(text) : ''
  const judge = async () =>
    recordOf(await hooks.trigger('tool', 'execute.before', { tool, path, chatId })).vetoed === true
  return guard('Asking whether a skill may run', judge, true)
}

const refusalOf = ({ reason }: GateDecision): string => reason || 'blocked by the safety gate.'

const longestOutput = 2000
const longestPage = 4000

/**
 * A blocked command is refused first, then it is seen whether commands can run at all, and only
 * then is the user asked. So nobody is asked for a yes to something that could not run anyway.
 */
async function runScript(text: string, { chat, controller, isApproved }: Situation): Promise<Answer> {
  const command = text.trim()
  const decided = gateRun20(command)
  if (decided.decision === 'BLOCK') return { text: `I will not run that: ${refusalOf(decided)}` }
  const off = whyNoCommands()
  if (off) return { text: `The command did not run: ${off}` }
  // For showing only: the sandbox gets `command` itself.
  const shown = asCode(withoutFile(command))
  if (decided.decision === 'ASK' && !isApproved) {
    return { asks: `That command needs your go-ahead first — say yes and I will run it: ${shown}` }
  }
  const result = await runInSandbox(command, controller)
  // An error means that there is no proper run to tell of. A command that ran and ended with a
  // code such as 1 goes on below, with its output.
  if (result.error) return { text: whyNotRun(result) }
  const { out, code: exit, timedOut, reached } = result
  // Stays on the chat, so later steps can know that words from elsewhere may have come in.
  if (reached) chat.othersRead = true
  // Exit code 0 and a missing code add nothing. When the time ran out, that is told in place of
  // the code.
  const ending = exit || timedOut ? `\nIt ended with ${timedOut ? 'a timeout' : `exit code ${exit}`}.` : ''
  // Only the end is trimmed, so the first line keeps its indentation.
  const output = out.trim() ? fenced(shorten(out.trimEnd(), longestOutput)) : '(no output)'
  // It may have printed a letter.
  return { text: `Ran: ${shown}\n\n${output}${ending}`, fields: { tellsKept: true } }
}

/**
 * Stopping and running out of time are looked at first, since such a result may carry an error as
 * well. An error without a sentence here gets the general one.
 */
function whyNotRun({ error, out, reason, cancelled, timedOut }: RunResult): string {
  if (cancelled) return 'Stopped — the command was stopped before it finished.'
  if (timedOut) return `The command did not finish. ${out}`
  const why: Partial<Record<string, string>> = {
    blocked: out.replace(/^Not run: /, ''),
    disabled: reason || 'commands are switched off on the server.',
    'not allowed': 'you did not let it go to the code runner.',
  }
  return `The command did not run: ${why[error!] || 'no execution server answered.'}`
}

/**
 * The first line that isn't blank, without the spaces around it: ' notes.txt \nhello' gives
 * 'notes.txt'.
 */
const pathIn = (text: string): string => text.trimStart().split('\n', 1)[0]!.trim()

async function writeFile(text: string, { chat, isApproved }: Situation): Promise<Answer> {
  const given = pathIn(text)
  // The `s` flag lets the dot match line breaks, so everything after the first one is content:
  // 'notes.txt\nhello\n' gives 'hello\n'. A path without a second line gives an empty file.
  const content = /\n(.*)/s.exec(text.trimStart())?.[1] ?? ''
  const job = chat.buildJob
  if (!job || !late.mutateFile54) return { goesOn: true }
  const decided = gateWriteZip20(given)
  if (decided.decision === 'BLOCK') return { text: `I will not write that file: ${refusalOf(decided)}` }
  if (decided.decision === 'ASK' && !isApproved) {
    return { asks: `Writing ${asCode(given)} needs your go-ahead first — say yes and I will write it.` }
  }
  // The path that was judged is the one that is written.
  const file = normPath(`/${given}`).slice(1)
  // The same step goes to the checkpoint and, after the write, to the log.
  const step = { file, kind: 'skill-write' }
  // Taken before anything is changed, so a failure here leaves build and undo record as they were.
  if (!checkpointStep20(chat, { id: job.jobId20 ?? '' }, step)) {
    return { text: 'The write did not run — the checkpoint failed.' }
  }
  // A refusal comes as a thrown error. Its own words are shown for plan mode only; other reasons
  // get a general sentence.
  try {
    late.assertBuildWriteAllowed20?.(chat, job, file)
  } catch (error) {
    const reason = messageOf(error)
    const isPlanning = reason.startsWith('Plan mode is on')
    return { text: isPlanning ? reason : 'That write is not allowed in this build — the file is not part of it.' }
  }
  const { files = {} } = job
  job.undo20 = editUndoRecord(job.undo20)
  // Only the first value of a file is recorded, so several writes under one record go back to the
  // state before the first. Null stands for a file that was not there.
  if (!Object.hasOwn(job.undo20.files, file)) job.undo20.files[file] = (files[file] as string | undefined) ?? null
  // Handed to `mutateFile54` to be run there. It reads `job.files` when it runs and not the
  // `files` taken above, so changes made meanwhile are kept.
  const change = () => {
    // A build that writes another file meanwhile puts a new record in the place of the former.
    job.files = { ...job.files, [file]: content }
  }
  if (!(await late.mutateFile54(job, file, change, 'skill-write'))) {
    const sorry = 'The write did not run — the file-change queue is unavailable, so nothing was written.'
    return { text: `${sorry} Say the word and I will try again.` }
  }
  if (job.written20) job.written20[file] = 1
  logChatEvent20(chat, 'work', { jobId: job.jobId20 ?? null, outcome: 'handled', step })
  save()
  // Not awaited, so the reply does not wait for the copies.
  void guard('Bringing copies of a build up to date', async () => late.bringCopiesUp?.(chat, job, file), undefined)
  // Counts UTF-16 units, so an emoji may count as two.
  return { text: `Wrote ${asCode(file)} (${content.length} chars) into the open build.`, fields: { ofBuild: true } }
}

async function fetchPage(text: string, { controller }: Situation): Promise<Answer> {
  // Tidied before it is judged, so the address that passes the gate is the one that is fetched.
  const address = normalizeUrl(text)
  const decided = gateFetch20(address)
  if (decided.decision === 'BLOCK') return { text: `I will not fetch that page: ${refusalOf(decided)}` }
  // Whoever reads pages refuses these, so a yes would change nothing.
  if (decided.decision === 'ASK') return { text: 'I will not fetch that page: only sites with a name are read.' }
  const page = await fetchPageRich88(address, { signal: controller.signal })
  // Looked at before the text, or a stopped fetch could be told as a page without anything
  // readable.
  if (controller.signal.aborted) return { text: 'Stopped — the page was not read.' }
  // Left out when the first 400 characters already hold the title, so that it isn't shown twice.
  const title = page.title && !page.text.slice(0, 400).includes(page.title) ? `**${oneLine(page.title)}**\n\n` : ''
  const shown = shorten(page.text.trim(), longestPage)
  if (shown) return { text: title + shown, fields: { outsideText: true } }
  // These two states would explain nothing, so the sentence ends without a reason. A state such as
  // 'login_wall' adds its label after a colon.
  const why = ['ok', 'empty'].includes(page.state) ? '' : `: it ${pageStateLabel(page.state)}`
  return { text: `That page did not come back with anything readable${why}.` }
}
