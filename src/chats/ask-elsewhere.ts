interface Answer {
  id: string
  choice: string
  fields: Record<string, string>
}

/** Tabs tell one another what was pressed: after a sign-in the work waits in the one to which that has led. */
const tabs = typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel('vexora-asks')
const patience = 1000

/** Takes what is answered in other tabs, and says whether somebody has waited for it here. */
export function hearAnswers(take: (answer: Answer) => boolean): void {
  tabs?.addEventListener('message', ({ data }: MessageEvent<Answer | { taken: string }>) => {
    if ('choice' in data && take(data)) tabs.postMessage({ taken: data.id })
  })
}

/** Whether another tab has waited for this answer. */
export function answerElsewhere(answer: Answer): Promise<boolean> {
  if (!tabs) return Promise.resolve(false)
  return new Promise((done) => {
    const end = (isTaken: boolean) => {
      clearTimeout(timer)
      tabs.removeEventListener('message', hear)
      done(isTaken)
    }
    const hear = ({ data }: MessageEvent<Answer | { taken: string }>) => {
      if ('taken' in data && data.taken === answer.id) end(true)
    }
    const timer = setTimeout(end, patience, false)
    tabs.addEventListener('message', hear)
    tabs.postMessage(answer)
  })
}
