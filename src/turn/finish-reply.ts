/*
 * Takes a reply through a fixed list of steps that share one turn and mostly change its answer in
 * place. The order counts: links are checked before a file is made of the text, and a step that
 * offers something sets options104, which makes later offers stand back. The layout of file
 * answers comes last, so it works on the text that the others have left, even one that rescue has
 * just fetched.
 */
import { builderSays } from '#builder/says'
import { canBuild } from '#builder/wishes'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { PaperKind } from '#documents/office/of-answer'
import { paperIn } from '#documents/ordered-document'
import { parseZipName, zipRequested76, zipScanText76 } from '#files/archives/archive-name'
import { zipWorkspaces } from '#files/archives/zip'
import { usableRecoveryAnswer724 } from '#models/retries'
import { APP_ORIGIN } from '#relay/deployment'
import { createOptions104 } from '#render/reply-options'
import { withoutModelDownloads } from '#rules/answers/download-links'
import { logTurnEvent83 } from '#talk/events'
import { chatOnlyFallback76 } from '#talk/honest-failure'
import type { AnsweringTurn } from '#talk/turn-record'
import { composeFileReply } from '#turn/file-reply'
import { isOfUser } from '#turn/of-user'
import { nameBeside } from '#turn/orders/page-beside'
import { noteHandedOn } from '#turn/others/where-data-is-from'
import { turnSays } from '#turn/says'
import { deedOf, ordersIn } from '#wishes/blocks'
import { wishes } from '#wishes/table'
import { isToldAsOrder } from '#wishes/told'

/**
 * What a step returns is thrown away, so it may be sync, async or end in a short-circuited false;
 * it works through the turn alone.
 */
type Step = (turn: AnsweringTurn) => unknown

/** What is done to a reply that will land, whatever Stop says from here on. */
const steps: [string, Step][] = [
  ['Noting what was remembered', noteMemory],
  ['Naming the page beside the chat', nameBeside],
  ['Checking download links', checkDownloads],
  ['Noting whose accounts and sites it names', noteHandedOn],
  [
    'Writing into an archive',
    ({ chat, text, answer }) => zipWorkspaces.size > 0 && late.applyZipEdits?.(chat, text, answer),
  ],
  [
    'Making the file that was asked for',
    ({ chat, text, answer, toolContext, fileContext }) =>
      answer.content.includes('```') && late.attachAskedFile52?.(chat, text, answer, `${toolContext}\n${fileContext}`),
  ],
  ['Making a file of the answer', makeFileOfAnswer],
  ['Offering its code as an archive', offerArchive],
  ['Offering to build what was only written', offerBuild],
  ['Noting how the answer came', noteWalk],
  ['Trying once more without tools', rescue],
  ['Laying out a file answer', composeFileReply],
]

export async function finishReply(turn: AnsweringTurn): Promise<void> {
  // Awaited one after another, since later steps read what earlier ones wrote to the answer. Each
  // has a guard of its own, under the name given in the list.
  for (const [name, step] of steps) await guard(name, async () => void (await step(turn)), undefined)
}

/** No reply offers a download from anywhere but the app itself. */
function checkDownloads({ answer }: AnsweringTurn): void {
  // An address that doesn't parse gives an empty host, where new URL would throw and end the step.
  // A hostname has neither scheme nor port.
  const own = [APP_ORIGIN, location.origin].map((address) => (URL.canParse(address) ? new URL(address).hostname : ''))
  if (!answer.failure) answer.content = withoutModelDownloads(answer.content, own)
}

/** Some models order no file, and tell what it is to hold, or how one would make it. */
async function makeFileOfAnswer(turn: AnsweringTurn): Promise<void> {
  const { dispatch, answer, text, chat, readable: files, generation } = turn
  if (turn.answered || answer.failure || answer.options104) return
  const papers = () => import('#turn/write-document')
  // A kind that the dispatch has settled goes first: neither the words of the message nor the
  // shape of the answer is looked at then.
  if (dispatch.makes) return (await papers()).attachAnswer(turn, dispatch.makes)
  const kind = chat.build ? null : paperIn(text)
  // The notes in turn.done are read for orders again, so a document ordered there ends this step
  // before a second one is made.
  const isMade = ordersIn((turn.done ?? []).join('\n')).orders.some(({ wish }) => wish.name === 'document')
  if (!kind || isMade) return
  const { handOver, paperOfThis, waysToPaper } = await import('#understand/branches/documents')
  const there = await paperOfThis({ chat, text, files, generation }, kind)
  // What is found here replaces the reply as a whole, and bareText goes with it, so the two belong
  // to the same text.
  if (there?.content) {
    Object.assign(answer, waysToPaper(chat, there, kind))
    answer.content = there.content
    answer.bareText = there.bareText
    if (there.file) await (await import('#files/show-made-file')).hangOn(answer, chat, there.file.blob, there.file.name)
    for (const one of there.others ?? []) await handOver(chat, one)
    return
  }
  const isHeaded = /^#{1,3} \S/m.test(answer.content)
  // A sheet needs a line with two pipes and slides need a heading; other kinds fit as they are.
  // After that, a text without a heading must still have 300 characters: a letter of 299 gets no
  // file, and neither does a short table that stands alone.
  const isFitting = kind === 'sheet' ? /^\s*\|.*\|/m.test(answer.content) : kind !== 'slides' || isHeaded
  // A letter has no heading, but fills a page.
  if (!isFitting || !(isHeaded || answer.content.length >= leastPage)) return
  if (isToldAsOrder(text)) await (await papers()).attachAnswer(turn, kind)
  else offerFile(turn, kind)
}

/** In characters. */
const leastPage = 300

/** "My CV, in Word" may only tell something. */
function offerFile({ answer, chat, text, message }: AnsweringTurn, kind: PaperKind): void {
  if (answer.options104 || answer.fileName || answer.pdfName || !isOfUser(message ?? {})) return
  // The table must hold a wish of this name, since the result of find is used unchecked.
  const wish = wishes.find(({ name }) => name === 'document')!
  const order = deedOf({ wish, found: { kind }, clause: text }, chat).understanding
  const label = turnSays(chat)('offer.writeFile')
  Object.assign(answer, createOptions104([{ label, text: label, said: text, order }]))
}

function noteMemory({ answer, generation, chat, runId }: AnsweringTurn): void {
  const { recall, recallUsed } = generation
  if (!recallUsed || recall.length === 0 || !answer.content || answer.imageUrl) return
  // A copy, so that a later change to the generation's list doesn't alter what the answer shows.
  answer.memUsed = [...recall]
  const title = `Used ${recall.length} remembered facts`
  logTurnEvent83(chat, runId, 'memory', { title, count: recall.length, facts: recall })
}

export function offerArchive({ answer, text }: Pick<AnsweringTurn, 'answer' | 'text'>): void {
  // A reply that already has an archive is left alone, whatever the message asks for.
  if (answer.zipBlobUrl || answer.zipName || !zipRequested76(zipScanText76(text))) return
  answer.wantsZip = true
  answer.projectZipName = parseZipName(text) || undefined
}

/** "Save it as index.html" leaves it to the user what the app could do at once. */
async function offerBuild({ answer, chat, text, message }: AnsweringTurn): Promise<void> {
  // The code block must begin with the page itself: a fence followed by <!DOCTYPE html> or <html
  // lang="en"> matches, one followed by <div> doesn't.
  const isPage = /^```\w*\n\s*<(?:!doctype html|html)\b/im.test(answer.content)
  if (!isPage || answer.failure || answer.options104 || chat.build || !isOfUser(message ?? {}) || !canBuild()) return
  const wish = wishes.find(({ name }) => name === 'app')!
  const order = deedOf({ wish, found: {}, clause: text }, chat).understanding
  const label = builderSays(chat)('yes')
  Object.assign(answer, createOptions104([{ label, text: label, order }]))
}

function noteWalk({ answer, generation }: AnsweringTurn): void {
  const note = generation.statusNote72
  if (note) answer.steps = [...(answer.steps ?? []), note]
  answer.attempts72 = generation.attempts72
}

/** A fault of ours, such as a tool that broke. Where the models themselves have failed, their walk has tried everything. */
async function rescue({ answer, chat, question, generation }: AnsweringTurn): Promise<void> {
  // Only a fault is tried again, and nothing more is asked of a model once the user has stopped.
  if (answer.failure?.kind !== 'fault' || !question || generation.stopped) return
  const other = await chatOnlyFallback76(question, chat, generation)
  if (other.failure || !usableRecoveryAnswer724(other.text)) return
  // The failure goes only when a usable text has taken its place; until then the reply keeps it.
  // The layout that follows passes over failed replies, so it can now treat this one like any
  // other.
  answer.content = other.text
  delete answer.failure
}
