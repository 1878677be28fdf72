import type { BrowserTask } from '#chats/browser-cards'
import type { CommandRun, MessageVersion } from '#chats/messages/message-fields'
import { notOfUser } from '#chats/others-words'
import { isShareId, shareAddress } from '#chats/sharing/shared-link'
import { guard } from '#core/guard'
import { rowsLike } from '#core/readers'
import type { Chat, Message } from '#core/records'
import { pagesHere } from '#relay/pages-here'
import { hostOf } from '#render/links'
import { MAX_LABEL104, type ReplyOption } from '#render/reply-options'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { listed } from '#rules/phrases'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'

/**
 * What a copy takes over of each field. "left" is for what belongs to the chat it was begun in, or makes something go on:
 * otherwise a copy would drive a browser, send a message or build something a second time. "own" stays in the user's own
 * copies, and comes out of no file. "known" comes out of no file that somebody else may have written. A function gives what
 * may stay of a value.
 */
type Brought<Of> = { readonly [Name in keyof Required<Of>]: Rule<NonNullable<Of[Name]>, Of[Name]> }
type Rule<Value, Left = Value> = Kind | ((value: Value, isOwn: boolean, from: From) => Left | undefined)
type Kind = 'kept' | 'known' | 'own' | 'left'
/** Another chat, a file that the user's own device has made, or any file. */
type From = 'a chat' | 'own file' | 'a file'

type Listed<Line extends string> = Line extends `${infer Name}, ${infer More}` ? Name | Listed<More> : Line
const all = <One extends Kind, Line extends string>(kind: One, ...lines: readonly Line[]) =>
  Object.fromEntries(lines.flatMap(listed).map((name) => [name, kind])) as { readonly [Name in Listed<Line>]: One }

/** Whoever adds a field decides it here: what stands in neither list comes along with no copy. */
const ofChat: Brought<Chat> = {
  ...all(
    'kept',
    'id, title, pinned, pinOrder164, projectId, ephemeral, channel76, mode, build, archived, deletedAt',
    'parentChatId, mainChat78, attentionSeen172',
    'votes176, compactionSkipped67',
    'imported129, othersRead, brought, accountsRead, fileTainted, tree158, inspect73, sharedBanner159',
    'capCount156, showThinking129, agent129, effort129, exploreDepth131',
    'draftMerge41, buildHold, holdUntil20, buildZipName, deliverTo150',
  ),
  // A paired device deletes there what a chat of this name has removed.
  ...all('known', 'removed'),
  // Nothing has come since.
  ...all('known', 'hasNew76, unreadAt76, newOutcome149'),
  // One from tomorrow would stay on top of all.
  created: (at) => Math.min(at, Date.now()),
  updated: (at) => Math.min(at, Date.now()),
  // By it the app tells what it has done for an answer.
  ...all('known', 'eventLog20'),
  // Who gets to hear all that is said there.
  ...all('known', 'model76'),
  // Whoever shares the chat would hand on the address that a file names, and the other one is told to each model.
  // What it is said to want built may stand in none of its messages.
  ...all('known', 'sharedLink76, personaInstruction33, wantLedger20'),
  // Models read it in place of messages, and nobody sees that it says something else than they do.
  ...all('known', 'summary67, summary67Clean, summarizedUpTo67, summarizedToId67'),
  // The links that were given out can still be taken back.
  shareLinks76: (links, _, from) => (from === 'a file' ? listOf(links).flatMap(linkHere) : links),
  ...all(
    'left',
    'pendingGen57, queuedTurns70, underWay, awaitsAccess, conv20, regenTarget177, resumeCount81, pendingAcks20',
    'pendingAck20, pendingRestate105, pendingThread105, pendingPaste105, pendingSkill20, pendingOp100',
    'r6PendingQuestion20, r6QuestionAnswer20, buildStartFail75, terminalFor724, compactionRan131',
    '_renderedCount129',
    // Two chats would write over each other's copies.
    'selfChat160',
  ),
  messages: (messages, _, from) => settledAll(listOf(messages).filter(isRecord), from),
  buildJob: (job, _, from) => settledJob(job, from),
}

const readRuns = rowsLike<CommandRun>(() => ({ cmd: '' }))

const ofMessage: Brought<Message> = {
  ...all(
    'kept',
    'role, content, ts, id20, id, text, hidden71, _chat70, replyTo, thread105, outsideText, pasted, given, reported, brought',
    'quotedLinks, knownLinks, origin107, panelOrigin78, amendTarget71, fileText',
    'fileManifest20, detailsOpen, stepsOpen, runId83, startedAt83, firstWordAt',
    'finishedAt83, thinking129, summedUp, narration76, truncated, stopped, brokeOff, failure',
    'letter104, planDropped54, sensitive40, smolvlm, shownNote',
    'answerVersions71, answerSources71, answerVersionIdx71, variantIdx58, turnId177, preview159',
    'previewChecked159, vote63, reactions105, widget104, imageUrl, imageSourceUrl, imageCaption, imageName',
    'videoUrl, chart68, madePicture, photoHistory, making, episode117, listen',
    'pdfName, pdfSize, pdfStoreId76, pdfStoreFailed76, textArtifact159, fileName',
    'fileSize, fileState76, changedFile, afterChanges, zipName, zipSize, wantsZip, projectZipName',
    'zipStep, zipFixed, savedFiles, buildJobId20, buildUnfinished, buildDone, isPage, delivered, ofArchive',
    'ofBuild, buildUndo131, reverted131, buildRedo131, buildRevertDiff132, diffReviewed132, mails, nextMails',
    'across, readFrom, ofFeed, ofTask, nodeTurn86, outboxId20, reminderId, isListed, isSkip, listsDay, putOffBy, bareText',
    'tellsReading, tellsKept, accountOfOthers, siteOfOthers',
  ),
  ...all(
    'left',
    'toKeep, readSoFar, readByThen, queueId20, queuedTurn70, tabBeside, untilAccess, __wait57, __suppress20, __reused34',
  ),
  // Nobody sees them: models read the one as words of their own, and "and in Vienna?" looks once more where the other says.
  ...all('known', 'ordered, lookedUp'),
  // There the app speaks in its own name: of what it knows, has done and has found.
  ...all(
    'known',
    'byRecord, whence, whenceEach, hadRead, quotesFor, sys78, details, steps, stepsSummary, attempts72, stoodIn',
    'pagesRead, commandsRun, teamRounds, memUsed, browse91, session84, translation20',
  ),
  // Made by the page, and gone with it: in a file such an address leads elsewhere.
  ...all('own', 'pdfBlobUrl, fileBlobUrl, zipBlobUrl, localImage40, voiceAudio63'),
  // The next word of the user would make them go on.
  ...all(
    'own',
    'unsent, failedJob, stageAction32, untimed, untimedEach, untold, watchedNowhere, lacks, research, mailsRead, addressees',
  ),
  sendState20: (state) => (state === 'sending' ? undefined : state),
  // Those of earlier versions can be paged back to.
  variants58: (versions, _, from) =>
    listOf(versions).map((one) => {
      const version = recordOf(one) as unknown as MessageVersion
      const { tail, buildJob: job } = version
      const whose = from === 'a file' ? { brought: true as const } : version.whose
      const settledTail = settledAll(tail, from)
      return { ...version, whose, tail: settledTail, buildJob: isRecord(job) ? settledJob(job, from) : job }
    }),
  answerParts71: (parts, _, from) => settledAll(parts, from),
  lvTask: (task, _, from) =>
    isRecord(task)
      ? { ...settled(task, ofTask, from), ended: true, ...(from === 'a file' && placeOf(task)) }
      : undefined,
  // In a damaged file, one that can't be read would hide all others.
  files: rowsLike(() => ({ name: '' })),
  sources: rowsLike(() => ({ url: '' })),
  imageUrls95: rowsLike(() => ({})),
  // "Copy output" would copy more than is shown.
  terminal: (runs, _, from) => {
    const whole = readRuns(runs)
    return from === 'a file' ? whole?.map(({ cmd, out, code, ok }) => ({ cmd, out, code, ok })) : whole
  },
  lvCard2: ({ sessionId: _, ...card }, __, from) =>
    from === 'a file' ? { url: card.url, state: 'ended', ...placeOf(card) } : card,
  ask76: (question, isOwn) => (isOwn ? question : { ...question, done: true }),
  codeWait74: (wait, isOwn) => (isOwn ? wait : { ...wait, done: true }),
  confirm74: (card, isOwn, from) =>
    isOwn ? card : { ...card, resolved: (from !== 'a file' && card.resolved) || 'expired' },
  commandAsk: (card, isOwn) => (isOwn ? card : { ...card, answer: card.answer ?? 'no' }),
  decision158: (card, isOwn) => (isOwn || !card.pending ? card : undefined),
  vaultKeyCard87: (card, isOwn) => (isOwn || card.done ? card : undefined),
  vaultApiKeyCard88: (card, isOwn) => (isOwn || card.done ? card : undefined),
  answerCard26: ({ title, actions }) => ({
    ...(title && { title }),
    actions: listOf(actions).flatMap((one) => buttonAlone(one).map(({ label }) => ({ label, prompt: label }))),
  }),
  options104: (given, isOwn) => (isOwn ? given : { options: listOf(given.options).flatMap(buttonAlone) }),
  suggestions: (given, isOwn) =>
    isOwn ? given : listOf(given).flatMap((label) => buttonAlone({ label }).map(({ text }) => text)),
}

/** A button says what stands on it, and nothing else: what has no room there would be sent unread. */
function buttonAlone(option: unknown): ReplyOption[] {
  const label = cut(oneLine(textOf(recordOf(option).label)), MAX_LABEL104)
  return label ? [{ label, text: label }] : []
}

/** A card that opens a page names that page's site, whatever a file says. */
function placeOf({ url }: { url?: string }): { host?: string } {
  const host = hostOf(url ?? '')
  return host ? { host } : {}
}

/** A build may be looked at, changed and begun anew, and is in the middle of nothing. */
const ofJob: Brought<NonNullable<Chat['buildJob']>> = {
  ...all(
    'kept',
    'jobId20, jobKind20, projectName, description130, title20, specText20, requirements20, planHash20',
    'authorization20, authorised20, stopReason, manifest, files, binaryFiles116, seedFiles, written20',
    'fileState20, failed, failures20, skipped20, abandoned20, scopeViolations20, scope20, fileScope98',
    'clampSkip24, scopeKept98, previousProject21, convertLang, convertSpec, convertedFrom, cameToNothing, zipSpec',
    'zipSeed, zipBase, zipSkipped75, editSeed, treeSeed, iterateRequest, corrections, iterateBackup, preIterate99',
    'gutKept93, moves130, statusVersion20, updatedAt20, completedAt20, stop, stopped, current, startedAt',
    'finishedAt, runStartedAt144, gen20, rewrite, r6ToolCalls20, r6TurnStart20, undoBefore20',
    'stepCapHit131, windDownText131, r6Todos20, incompletePosted20, autoRepairCount81, writeRaw20',
    'editRefused54, truncated54, modelCalls, lastEventAt20, eventsDropped20, panelDismissed',
    'hiddenFromChat20, verifyPhase75, verifyChecked, verifySkipped, verifyUnsupported, checkedPrints',
    'verifyError120, repairedFiles, repairBudgetExhausted54, unchangedArtifact120, repairFingerprint120',
    'verification20, gateRequired20, gateResult20, repairCause54, repairTried54, fileHistory20, ready75',
    'scopeChecklist20, runtimeChecks20, readBack116, reviewContext116, completionPosted, undo20',
    'keptOffline, zipResult20, envExample63, versions116, currentVersion116, stoppedParts116, server116',
    'compiled116, pageStore, barred, ofOthers',
  ),
  // Where it may send what is entered there says nobody else, and what the app has done and found, only the app.
  ...all('known', 'mayReach, notice, planError, lastError20, activity, works'),
  hosted75: 'kept',
  ...all(
    'left',
    'pendingDelete100, fileOffer, autoRepairPending81, workerJobId144, runToken83, pendingDestination116',
    'retryOnly20, nextPart75, cutOff',
  ),
  status: (status) => (isInFlightJobStatus1(status) ? 'paused' : status),
}

const ofTask: Brought<BrowserTask> = {
  ...all(
    'kept',
    'host, instruction, tongue, shot, isTold, sessionClosed14, canVault, mcMode19, mcFailed19',
    'wallKind77, wallHost, url, strangers, startPage143, origin107, jobId107, displayTitle107, profile107',
    'profile77, browserChoice19, urls170, completedUrls170, failedUrls170, liveCheck106, engine, startedAt',
    'endedAt14, goalsOverflow76, answer, doubtful, isCut, isSaidDone, isConfirmed, came',
    'finalSnapUrl21, comesBackTo, framed, navVerified20, sent, takenBefore, doneBefore, begun, declined, stayed, uploads76, dateOrder, risen',
    'downloads76, wallWhy143, failReason, invalidCompletionReason14, resultPosted14, seeded77, hasSaidMore, given',
  ),
  ...all(
    'left',
    'sessionId, viewUrl, viewMintedAt20, userNote77, instructions145, unclear, filled, statusTaskId30, gen32',
    'othersWaiting, mcTabId19, mcTabIds170, isForUser, isHere, knownAt, readAsGuest, isGuest, watched',
  ),
  // What the page said is told to models, and shown to nobody.
  ...all('known', 'found14, finds, finalSnapText21, warned'),
  // What the app has done there, and seen for itself.
  ...all('known', 'goals, lines, result20'),
  status: (status) => (status === 'working' || status === 'needs-you' ? 'cancelled' : status),
  ended: 'kept',
}

function settledJob(job: NonNullable<Chat['buildJob']>, from: From): NonNullable<Chat['buildJob']> {
  if (isInFlightJobStatus1(job.status)) delete job.authorization20
  // The yes that it waits with was said on another day, or by somebody else. Its card has a button that goes on.
  const isToBegin = job.status === 'idle' && job.authorised20 === true && listOf(job.manifest).length > 0 && !job.stop
  if (from !== 'a chat' && isToBegin) job.status = 'paused'
  if (from === 'a file') {
    job.ofOthers = true
    // Whatever is still to be told of is put online first.
    if (job.status === 'done') job.completionPosted = true
    // To change or delete the page, the server that it names is asked with the secret of this device.
    if (job.hosted75) job.hosted75 = hostedHere(job)
  }
  return settled(job, ofJob, from)
}

function hostedHere({ hosted75, jobId20 }: NonNullable<Chat['buildJob']>): typeof hosted75 {
  const places = isRecord(hosted75) && pagesHere(jobId20, hosted75)
  if (!places || !(places.hostedId || places.nodeId)) return null
  const status = places.hostedId ? (places.nodeId ? 'both' : 'worker-only') : 'node-only'
  return { ...places, status, note: '', republished: false, sameUrl: false, putFallback: false, ofFile: true }
}

function linkHere(link: unknown): { id: string; url: string; at: number }[] {
  const { id, at } = recordOf(link)
  return isShareId(id) ? [{ id, url: shareAddress(id), at: Number(at) || 0 }] : []
}

function settledAll(messages: unknown, from: From): Message[] {
  // An entry of the system says nothing else.
  const said = listOf(messages).filter((one) => from !== 'a file' || !recordOf(one).sys78)
  return said.map((one) => {
    const message: Message = settled(recordOf(one) as never, ofMessage, from)
    if (from === 'a file') message.brought = true
    return message
  })
}

/** The record itself, without what may not come along: others may hold on to it. */
function settled<Of extends object>(record: Of, rules: Brought<Of>, from: From): Of {
  const there = recordOf(record)
  const isOwn = from === 'a chat'
  for (const [name, value] of Object.entries(there)) {
    const rule = Object.hasOwn(rules, name) ? (rules as Record<string, Rule<unknown>>)[name]! : 'left'
    const stays = rule === 'kept' || (rule === 'own' && isOwn) || (rule === 'known' && from !== 'a file')
    const part = () => (typeof rule === 'function' ? rule(value, isOwn, from) : stays ? value : undefined)
    const left = value === null ? null : guard(`Taking over ${name}`, part, undefined)
    if (left === undefined) delete there[name]
    else there[name] = left
  }
  return record
}

/** A copy of a chat shows what was done in the first one, and goes on with none of it. */
export const settleCopy = (chat: Chat): Chat => settled(chat, ofChat, 'a chat')

/**
 * Out of a file, which may be old or somebody else's: what was on its way then goes out when the user presses "Try again",
 * and what is said there gives no orders. `isOwn` where the user's own device has kept it.
 */
export function settleRestored(chat: Chat, isOwn = false): Chat {
  const waiting = new Set(listOf(chat.queuedTurns70).map((row) => recordOf(row).msgId20))
  const last = chat.messages.at(-1)
  const isUnsent = (message: Message) =>
    message.sendState20 === 'sending' ||
    (message.id20 !== undefined && waiting.has(message.id20)) ||
    (message === last && chat.pendingGen57 !== undefined)
  const unsent = chat.messages.filter((message) => message.role === 'user' && isUnsent(message))
  settled(chat, ofChat, isOwn ? 'own file' : 'a file')
  // A model that reads there takes no orders from what others may have written. And weeks later nobody would know that “you have told me so” was never said to
  // this app.
  if (!isOwn) Object.assign(chat, { brought: true, sharedBanner159: 'file' } satisfies Partial<Chat>)
  chat.messages.forEach(notOfUser)
  for (const message of unsent) message.sendState20 = 'failed'
  return chat
}
