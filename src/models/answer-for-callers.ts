import type { Answer } from '#models/types'

/**
 * What the adapters that are called by their published names learn beside the text, for code outside. Two answers may
 * be on their way at once, so nothing of ours reads it: we ask for the whole answer.
 */
const latestAnswer: Record<
  | 'lastUnifiedLeg76'
  | 'lastUnifiedModel76'
  | 'lastUnifiedMovedTo76'
  | 'lastUnifiedMovedFrom76'
  | 'lastThinking129'
  | 'lastFinish33',
  string
> & { lastUnifiedSeq76: number } = {
  lastUnifiedLeg76: '',
  lastUnifiedModel76: '',
  lastUnifiedMovedTo76: '',
  lastUnifiedMovedFrom76: '',
  lastThinking129: '',
  lastFinish33: '',
  lastUnifiedSeq76: 0,
}

export async function byName(asked: Promise<Answer>): Promise<string> {
  const { text, finish = '', leg = '', model = '', movedTo = '', movedFrom = '', thinking = '' } = await asked
  Object.assign(latestAnswer, {
    lastUnifiedLeg76: leg,
    lastUnifiedModel76: model,
    lastUnifiedMovedTo76: movedTo,
    lastUnifiedMovedFrom76: movedFrom,
    lastThinking129: thinking,
    lastFinish33: finish,
  })
  if (model) latestAnswer.lastUnifiedSeq76 += 1
  return text
}
