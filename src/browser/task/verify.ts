import type { BrowserTask, PlannedStep, Run, Snapshot, TaskGoal } from '#browser/task/record'
import { bindingOf } from '#rules/binding-labels'
import { lvHost102 } from '#rules/browser-address'
import { folded } from '#rules/order-words'
import { oneLine } from '#rules/text'

/** What a page proves. Nothing here asks a model, and no word of one is believed that the page doesn't bear out. */

const plain = (text: string) => folded(oneLine(text))
const bare = (host: string) => host.toLowerCase().replace(/^www\./, '')

/** Whether the goal's own check holds on this page. */
export function lvGoalMet5({ check }: TaskGoal, page: Snapshot, task: BrowserTask): boolean {
  const { type, host, pattern = '', name = '' } = check ?? { type: 'none' }
  const shows = pattern !== '' && plain(page.text).includes(plain(pattern))
  switch (type) {
    case 'url':
      if (host) return bare(lvHost102(page.url)) === bare(host)
      return pattern !== '' && page.url.toLowerCase().includes(pattern.toLowerCase())
    case 'text':
      return shows
    // What a page has said before anything was sent proves nothing about it.
    case 'order':
    case 'submitted':
      return shows && task.submitted28 === true && isNew(pattern, task)
    case 'auth':
      return isSignedIn(page)
    case 'download': {
      const wanted = plain(pattern || name)
      return (task.downloads76 ?? []).some((file) => plain(file.name).includes(wanted))
    }
    default:
      return false
  }
}

function isNew(words: string, { preSubmitText26 = '' }: BrowserTask): boolean {
  return !plain(preSubmitText26).includes(plain(words))
}

const signIn =
  /^(?:sign ?in|log ?in|anmelden|einloggen|iniciar sesion|entrar|connexion|se connecter|accedi|登录|登入|ログイン)$/

function isSignedIn({ walls, url, elements }: Snapshot): boolean {
  const isDoor = /\/(?:login|signin|sign-in|auth)(?:[/?#]|$)/i.test(url)
  return !walls?.password && !isDoor && !elements.some(({ text }) => signIn.test(plain(text)))
}

const shortest = 4

/**
 * The goals that the planner's quotes prove. A quote has to stand on the page to the letter; after something was sent, it
 * must not have stood there before; and while what was typed hasn't been sent, nothing is proved by it.
 */
export function quotedGoals(task: BrowserTask, run: Run, page: Snapshot, step: PlannedStep): Map<TaskGoal, string> {
  const { goals = [], submitted28: isSent = false } = task
  const hasTyped = run.performed.some(({ kind }) => kind === 'type')
  const proved = new Map<TaskGoal, string>()
  const text = plain(page.text)
  for (const { goal: number, quote } of step.proofs ?? []) {
    const goal = goals[number - 1]
    const words = plain(quote)
    if (!goal || goal.state === 'done' || words.length < shortest || !text.includes(words)) continue
    const { type } = goal.check ?? { type: 'none' }
    const needsSending = hasTyped || type === 'order' || type === 'submitted' || bindingOf(goal.desc.slice(0, 60))
    const isElsewhere = type === 'url' || type === 'auth' || type === 'download'
    if (isElsewhere || (needsSending && !isSent) || (isSent && !isNew(quote, task))) continue
    proved.set(goal, oneLine(quote))
  }
  return proved
}
