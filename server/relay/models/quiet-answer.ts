import { PATIENCE } from '#rules/wire/patience'
import type { Piece } from './piece'
import type { Line } from './stand-back'
import { type Outcome, signsUntil } from './try-models'

/** Between the calls of one message. What follows an answer, such as the name of a chat, is to be there soon. */
const restMs = 1000

type Pieces = AsyncIterable<Piece> | Iterable<Piece>
type Ask<Reply> = (signal: AbortSignal) => Promise<Outcome<Reply>>

/** For what a page asks while nobody waits for it: the question of any other device goes first. */
export const quietAnswer = <Reply>(line: Line, ask: Ask<Reply>, signal: AbortSignal): Promise<Outcome<Reply>> =>
  line.standBack(ask, signal, restMs)

/** The same for a long answer. It comes all at once, since it may have to be begun anew, and signs tell of it until then. */
export async function quietStream(
  line: Line,
  ask: Ask<AsyncIterable<Piece>>,
  signal: AbortSignal,
): Promise<Outcome<Pieces>> {
  const askAll = async (until: AbortSignal): Promise<Outcome<Piece[]>> => {
    const outcome = await ask(until)
    if (!('reply' in outcome)) return outcome
    const pieces: Piece[] = []
    for await (const piece of outcome.reply) pieces.push(piece)
    return { ...outcome, reply: pieces }
  }
  const whole = quietAnswer(line, askAll, signal)
  const late = new Promise<null>((tell) => setTimeout(tell, PATIENCE.relay.silence, null).unref())
  const outcome = await Promise.race([whole, late])
  return outcome ?? { leg: '', model: '', toolsInWords: false, reply: onceThere(whole) }
}

async function* onceThere(whole: Promise<Outcome<Piece[]>>): AsyncGenerator<Piece> {
  yield* signsUntil(whole)
  const outcome = await whole
  if ('failures' in outcome) throw outcome.failures[0]?.failure
  yield* outcome.reply
}
