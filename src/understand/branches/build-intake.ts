import { ensureConversationState20, type Stage, transitionConversationState20 } from '#builder/conversation'
import { setBuildHold20 } from '#builder/job/hold-builds'
import { isAtWork } from '#builder/job/lock'
import { hasWaiting } from '#builder/job/sent-while-building'
import { offerStage } from '#builder/job/stage-action'
import { r6PlanLeave20 } from '#builder/plan/enter-plan-mode'
import { afterSpecConfirmed20, showPlan32, stageBuildProposal20 } from '#builder/plan/propose-plan'
import {
  type BuildSpec,
  isPurpose,
  ledgerAdd20,
  saysWhat,
  statedNow,
  supersedePriorBuild20,
  supersedeStalePurposes707,
  supersedeStaleReqs708,
  wantLedger20,
} from '#builder/plan/requirements'
import { recordDescriptionChange35 } from '#builder/plan/start-build'
import { markUnauthorisedJob20 } from '#builder/plan/users-yes'
import { readBuildQueue144, writeBuildQueue144 } from '#builder/plan/waiting-builds'
import { builderSays } from '#builder/says'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import type { Attachment } from '#files/attachment'
import { setHoldForCurrent } from '#rules/asks/latest-request'
import { cut } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { markPending, unmarkPending } from '#talk/pending-mark'
import { setFeedLive83 } from '#talk/progress'
import { say } from '#talk/say'
import { lastUserMessage20 } from '#talk/send-label'
import type { Dispatch } from '#talk/turn-record'
import { isOfFinished } from '#understand/branches/waiting-plan'
import { saysNo } from '#wishes/answers'

/** The turn gets an ordinary answer. */
const inWords: Dispatch = { handled: false }

const isAboutFile = ({ understanding: { intent }, hasAttachments }: Asked) =>
  hasAttachments && (intent === 'describe_write' || intent === 'describe_first')

/** What the user has said of something to be built counts, in whatever message it came. */
export function noteRequirements(asked: Asked): void {
  const { chat, understanding } = asked
  const { revision20 } = wantLedger20(chat)
  asked.describedBefore = revision20
  if (understanding.intent === 'build_request' && !understanding.requirements.some(({ claim }) => saysWhat(claim))) {
    understanding.requirements = []
  }
  const { intent, requirements } = understanding
  const isChange = intent === 'describe_write' || intent === 'update_app' || intent === 'edit_project'
  if (isAboutFile(asked) || (isChange && isOfFinished(asked))) return
  for (const requirement of requirements) {
    requirement.intent20 ??= intent
    ledgerAdd20(chat, requirement)
  }
  const note = () => recordDescriptionChange35(chat, understanding, revision20)
  guard('Noting a changed description', note, undefined)
}

/** "Let me describe it first": nothing is built before the user has finished. */
export async function listenFirst(asked: Asked): Promise<Dispatch> {
  const { chat } = asked
  if (asked.hasAttachments) return inWords
  hold(chat, 'describe_first')
  transitionConversationState20(chat, { stage: 'AWAITING_DESCRIPTION' })
  return say(chat, builderSays(chat)('stage.describe'))
}

function hold(chat: Chat, reason: string): void {
  setHoldForCurrent(ensureConversationState20(chat), reason)
  setBuildHold20(chat, true)
}

const shown: readonly Stage[] = ['AWAITING_SPEC_CONFIRMATION', 'AWAITING_PLAN_APPROVAL', 'AWAITING_AUTHORISATION']

export async function takeDescription(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  if (asked.hasAttachments) return inWords
  const ledger = wantLedger20(chat)
  const { describedBefore: before = ledger.revision20 } = asked
  // A small model often understands that something is wanted, and doesn't manage to repeat what.
  const isUntold = understanding.requirements.length === 0 && saysWhat(asked.text)
  const wanted = isUntold ? [statedNow(chat, 'feature', asked.text.trim())] : understanding.requirements
  for (const requirement of wanted) ledgerAdd20(chat, requirement)
  const { stage, stagedSpec20 } = ensureConversationState20(chat)
  const isShown = stagedSpec20 && shown.includes(stage)
  // "With dark mode" adds to what is wanted, and doesn't say what that is.
  if (!ledger.current_want || understanding.requirements.some(isPurpose)) {
    ledger.current_want = understanding.what_user_wants || ledger.current_want
  }
  if (isShown) {
    save(chat)
    if (ledger.revision20 === before) return whilePlanning(asked, (stop) => showPlan32(chat, understanding, stop))
    return whilePlanning(asked, (stop) => afterSpecConfirmed20(chat, understanding, stop, builderSays(chat)('added')))
  }
  // Whoever describes for minutes and then says "build it" still finds their description here.
  delete chat.holdUntil20
  transitionConversationState20(chat, { stage: 'AWAITING_DESCRIPTION' })
  save(chat)
  return say(chat, builderSays(chat)('stage.noted'))
}

export async function cancelBuild({ chat, text }: Asked): Promise<Dispatch> {
  const wasRunning = isAtWork(chat)
  const { stage, isDeclined } = ensureConversationState20(chat)
  const hasWaited = leaveQueue(chat)
  // Without a plan to discuss, what is there may be changed.
  r6PlanLeave20(chat)
  // A "no" to a plan leaves it where it is: the user may want it otherwise, or after all.
  if (!wasRunning && stage === 'AWAITING_PLAN_APPROVAL' && (saysNo(text) || !isDeclined)) {
    transitionConversationState20(chat, { isDeclined: true })
    return say(chat, builderSays(chat)('stage.declined'), offerStage(chat))
  }
  if (wasRunning) {
    markUnauthorisedJob20(chat, chat.buildJob!)
    guard('Stopping a build', () => late.buildStop?.(chat.id), undefined)
  }
  hold(chat, 'cancel_build')
  return say(chat, builderSays(chat)(wasRunning || hasWaited ? 'stage.stopped' : 'stage.nothingBuilds'))
}

/** A build that waits for another one would begin after all. True when there was one. */
function leaveQueue({ id }: Chat): boolean {
  const queue = readBuildQueue144()
  const others = queue.filter(({ chatId }) => chatId !== id)
  writeBuildQueue144(others)
  return others.length < queue.length
}

export async function stopProject({ chat }: Asked): Promise<Dispatch> {
  const hasWaited = leaveQueue(chat)
  const words = builderSays(chat)
  if (!isAtWork(chat)) return say(chat, hasWaited ? words('stage.leftQueue') : words('stage.nothingRuns'))
  guard('Stopping a build', () => late.buildStop?.(chat.id), undefined)
  return say(chat, words('stage.jobStopped') + (hasWaiting(chat.id) ? ` ${words('stage.stillWaits')}` : ''))
}

/** Never builds anything by itself: it shows a plan, which needs a yes. */
export async function proposeBuild(asked: Asked): Promise<Dispatch> {
  const { chat, files, understanding } = asked
  const { what_user_wants: want } = understanding
  // A small model may see the order, and not manage to repeat it.
  const requirements =
    understanding.requirements.length > 0 || !saysWhat(asked.text)
      ? understanding.requirements
      : [statedNow(chat, 'purpose', asked.text.trim())]
  const { stage, specConfirmed20 } = ensureConversationState20(chat)
  supersedePriorBuild20(chat)
  supersedeStalePurposes707(chat, requirements)
  supersedeStaleReqs708(chat, requirements)
  for (const requirement of requirements) ledgerAdd20(chat, requirement)
  const ledger = wantLedger20(chat)
  ledger.current_want = want || ledger.current_want
  const notes = notesIn(files)
  // Another app has nothing to do with the notes for the one before.
  const isNew = stage !== 'AWAITING_DESCRIPTION' && requirements.some(isPurpose)
  if (notes || isNew) transitionConversationState20(chat, { seedSpec20: notes })
  return whilePlanning(asked, (stop) =>
    stage === 'AWAITING_DESCRIPTION' && specConfirmed20
      ? afterSpecConfirmed20(chat, understanding, stop)
      : stageBuildProposal20(chat, understanding, stop),
  )
}

const mostNotes = 12_000

/** "Build a website from these notes": what they say is written into it. An archive is a project of its own. */
function notesIn(files: readonly Attachment[]): BuildSpec | null {
  const notes = files.filter(({ text, zipKey }) => text?.trim() && !zipKey)
  if (notes.length === 0) return null
  // Without the ending: the file itself is not to be written.
  const titles = notes.map(({ name }) => `What “${name.replace(/\.\w+$/, '')}” says`)
  const texts = notes.map(({ text = '' }, place) => `${titles[place]}:\n${cut(text, mostNotes / notes.length)}`)
  const told = { type: 'feature', polarity: 'POSITIVE', source_message_id: '', quote: '' }
  const requirements = titles.map((claim, place) => ({ ...told, claim_id: `notes${place + 1}`, claim }))
  return { specText: texts.join('\n\n'), requirements, revision20: 0, what_user_wants: '' }
}

/**
 * A model may plan for a minute. The user sees what it does and can stop it; nothing has been done until then, so after
 * a reload the message is taken up again.
 */
export async function whilePlanning(
  { chat, text, generation }: Asked,
  plan: (stop: AbortSignal) => Promise<Dispatch>,
  doing = builderSays(chat)('stage.planning'),
): Promise<Dispatch> {
  const turn = { chat, text, message: lastUserMessage20(chat) }
  markPending(turn)
  generation.doing = doing
  if (state.currentChatId === chat.id) setFeedLive83(doing)
  try {
    return await plan(generation.controller.signal)
  } finally {
    generation.doing = undefined
    if (unmarkPending(turn)) save(chat)
  }
}
