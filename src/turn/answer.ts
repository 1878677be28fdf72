import { failureLog, isStop } from '#core/guard'
import type { AnsweringTurn, Outcome, Turn } from '#turn/context'
import { answerDance } from '#turn/dance'
import { memoryAnswers } from '#turn/memory-answers'
import { askModel } from '#turn/model-call'
import { showTyping } from '#turn/progress'
import { checkReply } from '#turn/reply-checks'
import { markSendState20 } from '#turn/send-label'

interface Road {
  name: string
  /** "ended" when the turn is over with it; otherwise the next one looks whether there is still something to do. */
  run(turn: AnsweringTurn): Outcome | Promise<Outcome>
}

/** The ways to an answer, tried from top to bottom. A feature that can answer by itself has its row here. */
export const roads: Road[] = [
  { name: 'memory', run: memoryAnswers },
  { name: 'the doll', run: answerDance },
  { name: 'model', run: askModel },
]

const excuse = 'Temporary issue. Send again — Vexora rotates providers and tools.'

/** Makes the reply and checks it. Whatever goes wrong on the way, the turn still ends with an answer or an honest line. */
export async function answer(started: Turn): Promise<Outcome> {
  const turn = started as AnsweringTurn
  const { generation, runId, startedAt, text, dispatch } = turn
  const question = [text, dispatch.vaultToolCtx, dispatch.note].filter(Boolean).join('\n\n')
  turn.answer = { role: 'assistant', content: '', steps: [], ts: Date.now(), runId83: runId, startedAt83: startedAt }
  Object.assign(turn, {
    question,
    fileContext: '',
    toolContext: '',
    filesFromBefore: false,
    answered: false,
    partial: '',
  })
  if (generation.stopped) return 'next'
  showTyping()
  try {
    for (const road of roads) {
      const outcome = await road.run(turn)
      if (outcome === 'ended') return 'ended'
      if (generation.stopped) break
    }
  } catch (error) {
    if (!generation.stopped) settle(turn, error)
  }
  turn.partial = generation.partial ?? ''
  if (!generation.stopped) await checkReply(turn)
  return 'next'
}

/** A lost connection leaves the turn to be finished later, where something will do so. */
function settle(turn: AnsweringTurn, error: unknown): void {
  const { chat, message, answer } = turn
  const isNetwork = navigator.onLine === false || error instanceof TypeError
  if (!isStop(error)) failureLog.report('Answering', error)
  if (isNetwork && chat.pendingGen57 && !chat.ephemeral) {
    answer.__wait57 = true
    turn.pending = true
  } else if (isNetwork && message?.queueId20 && !answer.content.trim()) {
    answer.__suppress20 = true
    turn.pending = true
    markSendState20(chat, message, 'sending')
  } else answer.content = excuse
}
