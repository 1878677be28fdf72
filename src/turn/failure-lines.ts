/** How a turn ends that got no answer. Such a reply is never a version of an answer, and its message counts as failed. */
const failures = [
  'That answer could not come through',
  'Temporary issue. Send again',
  "I'm temporarily unable to reach my AI services.",
]

/** For a turn that has come to nothing, and can be run again as it was. */
export const resumable = 'That answer could not come through. Tap "Try again" and I\'ll answer it again.'

/** After these the turn can still be taken up. */
const stillOpen = ['That answer could not come through', "That turn didn't finish — the background job failed"]

export function isFailureLine(reply: string | undefined): boolean {
  return startsWithOne(failures, reply)
}

export function startsLikeNoReply(reply: string | undefined): boolean {
  return startsWithOne(stillOpen, reply)
}

function startsWithOne(lines: string[], reply = ''): boolean {
  const start = plain(reply.trimStart().slice(0, 80))
  return lines.some((line) => start.startsWith(plain(line)))
}

const plain = (text: string) => text.toLowerCase().replaceAll('’', "'")
