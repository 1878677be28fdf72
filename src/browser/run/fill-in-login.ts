import { type Deed, lvAct102 } from '#browser/run/act'
import type { ReadThere } from '#browser/run/bound-by-signing-in'
import type { Run, Snapshot } from '#browser/task/task-record'
import { lvRememberSnap21 } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'
import { printsOn } from '#rules/pages/set-choices'
import type { SignedIn } from '#rules/wire/live-view-routes'

type Login = Extract<Deed, { action: 'login' }>

/** In milliseconds, and how often a page may say something new: many show what others say of them by turns. */
const most = { time: 60_000, looks: 6 }

/**
 * The server fills in a login, so that no model hears it. Many a site asks for the name first, and some say or tick something only as the password is typed:
 * what is new there somebody has to read before it goes out (`mayGoOn`). Null where it may not.
 */
export async function fillInLogin(
  task: BrowserTask,
  run: Run | undefined,
  page: Snapshot | undefined,
  login: () => Login | Promise<Login>,
  { unwanted }: ReadThere,
  mayGoOn: (page: Snapshot) => Promise<boolean>,
): Promise<SignedIn | null> {
  const said = new Set(page && printsOn(page))
  for (let looks = 1; looks <= most.looks; looks += 1) {
    const known = { said: [...said], unwanted: [...unwanted] }
    const answer = await lvAct102(task, { ...(await login()), ...known }, { ms: most.time, signal: run?.stop.signal })
    if (!answer.isNext) return answer
    if (run) lvRememberSnap21(task, answer.snapshot, run)
    if (!(await mayGoOn(answer.snapshot))) return null
    for (const one of printsOn(answer.snapshot)) said.add(one)
  }
  return null
}
