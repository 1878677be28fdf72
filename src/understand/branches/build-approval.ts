import { transitionConversationState20 } from '#builder/conversation'
import { namesFile } from '#builder/finished/project-at-hand'
import { otherNamed } from '#builder/plan/apps-named'
import { showPlan32 } from '#builder/plan/propose-plan'
import { hasProject, ledgerAdd20, statedNow, updateShaped708, wantLedger20 } from '#builder/plan/requirements'
import { advanceBuildApproval20 } from '#builder/plan/start-build'
import { builderSays } from '#builder/says'
import { isSaidToBuild } from '#builder/wishes'
import { late } from '#core/late'
import { save } from '#core/storage'
import { cut, oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { nothingDone, say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { takeDescription, whilePlanning } from '#understand/branches/build-intake'
import { isOfFinished } from '#understand/branches/waiting-plan'
import { builtFilesAsk } from '#understand/built-files'

export function showPlan(asked: Asked): Promise<Dispatch> {
  return whilePlanning(asked, (stop) => showPlan32(asked.chat, asked.understanding, stop))
}

export async function takeYes(asked: Asked): Promise<Dispatch> {
  if (!isSaidToBuild(asked.text, asked.chat)) return nothingDone
  return whilePlanning(asked, (stop) => advanceBuildApproval20(asked.chat, asked.understanding, stop))
}

/** A description may be one of what is there already. */
export const describe = (asked: Asked): Promise<Dispatch> =>
  isOfFinished(asked) ? updateBuild(asked) : takeDescription(asked)

function asBefore({ chat, text, understanding }: Asked): string {
  const [last, before] = chat.messages.filter(({ role }) => role === 'user').toReversed()
  const wish = understanding.what_user_wants || text.trim()
  return last && before ? `${wish} (as said before: “${cut(oneLine(before.content), 500)}”)` : wish
}

/** Changes the finished build, where the words are no mere question or thanks. */
export async function updateBuild(asked: Asked): Promise<Dispatch> {
  const { chat, files, understanding, isWanted } = asked
  let { text } = asked
  // “Could the heading be blue?” wants it blue, where a model has understood that.
  const isChange = isWanted || updateShaped708(text, files)
  // "Change the app so that …" may speak of one that is only planned.
  const isWaiting = chat.conv20?.stage === 'AWAITING_PLAN_APPROVAL'
  if (isWaiting && !isOfFinished(asked)) return takeDescription(asked)
  // "Add rice to the cups thing from yesterday" means one from another chat, and a name goes before what is at hand.
  if (isChange) {
    const { openFor } = await import('#library/carry-out')
    const before = chat.buildJob
    const opened = await openFor(text, understanding.what_user_wants, chat)
    if (typeof opened === 'string') return say(chat, opened)
    if (!opened) return { handled: true }
    // "Now the other one too" says nothing of what.
    if (before && chat.buildJob !== before && otherNamed(text, before)) text = asBefore(asked)
  }
  const { buildJob: job } = chat
  if (!job || !hasProject(chat) || !late.iterateBuild38) return nothingDone
  const { requirements } = understanding
  // "Remvoe teh readme" is plain only as the model has written it.
  const wish = (understanding.what_user_wants ?? '').replace(/^[^:]{1,60}:\s*/, '')
  const ofFiles = namesFile(text, chat) ? builtFilesAsk(wish, chat) : null
  if (ofFiles) {
    await ofFiles()
    return { handled: true }
  }
  if (!isChange) {
    const { requirements: known } = wantLedger20(chat)
    for (const { claim_id, source_message_id } of requirements) {
      const said = known.find((one) => one.claim_id === claim_id && one.source_message_id === source_message_id)
      if (said) said.status20 = 'SUPERSEDED'
    }
    return { handled: false }
  }
  // A small model often understands that a change is wanted, and doesn't manage to repeat which.
  const wanted =
    requirements.length > 0 && text === asked.text ? requirements : [statedNow(chat, 'feature', text.trim())]
  // It is no part of another app that is only planned.
  if (!isWaiting) for (const requirement of wanted) ledgerAdd20(chat, requirement)
  transitionConversationState20(chat, {
    pendingUpdate20: { text: text.trim(), requirements: wanted },
    holdBuilds: false,
  })
  save(chat)
  job.notice = ''
  return whilePlanning(
    asked,
    async (stop) => {
      if (await late.iterateBuild38!(chat, job, text.trim(), stop)) return { handled: true }
      if (stop.aborted) return { handled: false }
      // A finished build has no card that could say why.
      return job.notice ? say(chat, job.notice) : nothingDone
    },
    builderSays(chat)('stage.looking'),
  )
}
