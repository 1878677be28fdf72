import type { Answer } from '#chats/message'
import { failureLog, isStop } from '#core/guard'
import { NotLoaded, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { isNetworkShaped72, lastTurnNetworkFailed20 } from '#models/failures'
import { wasUnheard } from '#models/unheard'
import { isProven, probe } from '#relay/connection'
import { stripToolTail } from '#render/clean-text'
import { detectVideoExplain } from '#rules/asks/video-asks'
import { redactReply } from '#rules/safety/redact'
import { struck } from '#rules/safety/struck'
import { cut, oneLine } from '#rules/text'
import { broken } from '#talk/failure-lines'
import { isTakenUpLater } from '#talk/pending-mark'
import { showTyping } from '#talk/progress'
import type { AnsweringTurn, DispatchedTurn, Outcome } from '#talk/turn-record'
import { answerSum } from '#turn/answer-sum'
import { checkReply } from '#turn/check-reply'
import { answerDance } from '#turn/dance'
import { linksMeanwhile } from '#turn/last-look'
import { askModel } from '#turn/model-call'
import { answerNote } from '#turn/orders/left-undone'
import { noneNote, obey, obeyBeside } from '#turn/orders/orders-in-reply'
import { leadWithKnown } from '#turn/tell-known-figures'
import { useTools } from '#turn/tool-calls'
import { lookUp, takeFindings } from '#turn/use-look-ups'
import { fileContext } from '#turn/what-files-say'
import { haveWritten } from '#turn/write-document'

interface Road {
  name: string
  /** "ended" when the turn is over with it; otherwise the next one looks whether there is still something to do. */
  run(turn: AnsweringTurn): Outcome | Promise<Outcome>
}

/** The ways to an answer, tried from top to bottom. A feature that can answer by itself has its row here. */
const roads: Road[] = [
  { name: 'the doll', run: answerDance },
  { name: 'a sum', run: answerSum },
  { name: 'a file that is to be written', run: haveWritten },
  { name: 'pictures', run: picturesOf },
  { name: 'files', run: fileContext },
  { name: 'research', run: researched },
  { name: 'the web', run: lookUp },
  { name: 'model', run: askModel },
  { name: 'what the model orders', run: obey },
  { name: 'what the model looks up', run: useTools },
  { name: 'what is ordered beside a look-up', run: obeyBeside },
]

const { research } = onFirstCall(() => import('#turn/research/research'), 'research')

/** Its file comes when it is first wanted. */
function researched(turn: AnsweringTurn): Outcome | Promise<Outcome> {
  return turn.understanding?.research ? research(turn) : 'next'
}

/** Few chats have any, and only those load what it takes to look at them. */
async function picturesOf(turn: AnsweringTurn): Promise<Outcome> {
  const { chat, readable, text } = turn
  const has = readable.length > 0 || chat.messages.some(({ files, imageUrl }) => files?.length || imageUrl)
  return has || detectVideoExplain(text) ? (await import('#turn/look-at-pictures')).lookAtPictures(turn) : 'next'
}

/** Makes the reply and checks it. Whatever goes wrong on the way, the turn still ends with an answer or an honest line. */
export async function answer(understood: DispatchedTurn): Promise<AnsweringTurn | 'ended'> {
  const turn = begun(understood)
  const { generation } = turn
  if (generation.stopped) return turn
  if (turn.chat.id === state.currentChatId) showTyping()
  generation.atLeaving = () => {
    if (generation.partial && isTakenUpLater(turn)) keepReadSoFar(turn, generation.partial)
  }
  const way = await tryRoads(turn)
  delete generation.atLeaving
  if (way === 'ended') return 'ended'
  await tellWithoutModel(turn)
  turn.partial = generation.partial ?? generation.readBefore ?? ''
  const isCut = way === 'cut' || (turn.answer.failure !== undefined && lastTurnNetworkFailed20(generation))
  if (generation.stopped || (isCut && (await waitsForConnection(turn)))) return turn
  if (generation.pictures?.length && turn.answer.failure) (await import('#turn/look-at-pictures')).keepForLater(turn)
  await checkReply(turn)
  await leadWithKnown(turn)
  return turn
}

/** With an empty reply, and a question that says what is no part of it. */
function begun(understood: DispatchedTurn): AnsweringTurn {
  const { generation, runId, startedAt, text, dispatch } = understood
  const reply: Answer = { role: 'assistant', content: '', ts: Date.now(), runId83: runId, startedAt83: startedAt }
  generation.answer = reply
  const turn: AnsweringTurn = Object.assign(understood, {
    answer: reply,
    question: dispatch.rest ?? text,
    fileContext: '',
    filesStay: false,
    toolContext: '',
    filesFromBefore: false,
    answered: false,
    partial: '',
  })
  generation.linksIn = linksMeanwhile(turn)
  takeFindings(turn, dispatch)
  const [later] = turn.afterwards ?? []
  const none = noneNote(dispatch.rest ?? '')
  const notes = [
    later && `[The app itself does this part: “${later.text}”. Only the file is for you.]`,
    none && `[All else that the message wants is done.${none}]`,
    turn.left?.length && answerNote(turn.left, turn),
    text.includes(struck) && hiddenNote,
    turn.reading?.unclear && unclearNote(turn.reading.unclear),
  ]
  turn.question = [turn.question, ...notes.filter(Boolean)].join('\n\n')
  return turn
}

/** "cut" where it may be the connection that has failed. */
async function tryRoads(turn: AnsweringTurn): Promise<'ended' | 'cut' | 'over'> {
  const { generation, text } = turn
  try {
    for (const road of roads) {
      const outcome = await road.run(turn)
      if (outcome === 'ended') return 'ended'
      if (generation.stopped) break
    }
    return 'over'
  } catch (error) {
    if (!isStop(error)) failureLog.report('Answering', error)
    if (!generation.stopped) Object.assign(turn.answer, broken(text))
    return error instanceof NotLoaded || isNetworkShaped72(error) ? 'cut' : 'over'
  }
}

/** What the app knows by itself takes the place of a failure. */
async function tellWithoutModel({ answer, dispatch, isUnwritten, known, text }: AnsweringTurn): Promise<void> {
  // Whoever has been told what was asked need not wait for a model.
  if (known && (answer.failure || isUnwritten)) {
    answer.content = ''
    delete answer.failure
  }
  if (!answer.failure) return
  const isUnset = answer.failure.kind === 'settings'
  const told = dispatch.otherwise || (isUnset && (await import('#memory/facts/tell-what-is-known')).knownFor(text))
  if (!told) return
  answer.content = told
  delete answer.failure
}

/** Or it would ask for the password, and have the user write it once more. */
const hiddenNote = `[Where ${struck} stands, the app has hidden a password or a code that the user has written. You need not know it: never ask for it, and answer all else.]`

const unclearNote = (reading: string) =>
  `[A first look could not make this message out, and took it for “${cut(oneLine(reading), 200)}”. If it is clear to you, answer it and say nothing of this. Otherwise make nothing up: ask one short question.]`

/** A turn that the connection has failed is finished later, where something will do so. */
async function waitsForConnection(turn: AnsweringTurn): Promise<boolean> {
  const { message, answer, partial } = turn
  if (!message || !isTakenUpLater(turn)) return false
  if (message.queueId20) answer.__suppress20 = true
  else {
    // A service that is down looks the same from here: only the relay can tell. It may have been away for a moment itself.
    await probe()
    if (isProven() && !wasUnheard(turn.generation)) return false
    answer.__wait57 = true
  }
  turn.pending = true
  keepReadSoFar(turn, partial)
  return true
}

/** One that is made anew has the former one in its place until then. */
function keepReadSoFar({ chat, message }: AnsweringTurn, text: string): void {
  if (message && text.trim() && !chat.regenTarget177) message.readSoFar = redactReply(stripToolTail(text))
}
