import { type Deed, lvAct102 } from '#browser/run/act'
import type { ReadThere } from '#browser/run/bound-by-signing-in'
import type { Run, Snapshot } from '#browser/task/task-record'
import { lvRememberSnap21 } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'
import { tickedOn } from '#rules/pages/set-choices'
import type { SignedIn } from '#rules/wire/live-view-routes'

type Login = Extract<Deed, { action: 'login' }>

/** In milliseconds, and how often a page may say something new. */
const most = { time: 60_000, looks: 4 }

/**
 * The server fills in a login, so that no model hears it. Many a site asks for the name first, and some tick something only as the password is typed:
 * what is new there somebody has to read before it goes out (`mayGoOn`). Null where it may not.
 */
export async function fillInLogin(
  task: BrowserTask,
  run: Run | undefined,
  login: () => Login | Promise<Login>,
  { lines, unwanted }: ReadThere,
  mayGoOn: (page: Snapshot) => Promise<boolean>,
): Promise<SignedIn | null> {
  for (let looks = 1; ; looks += 1) {
    const ticked = [...lines].filter((line) => line.startsWith('☑ ') && !unwanted.has(line))
    const known = { ...(ticked.length > 0 && { ticked }), ...(unwanted.size > 0 && { unwanted: [...unwanted] }) }
    const answer = await lvAct102(task, { ...(await login()), ...known }, { ms: most.time, signal: run?.stop.signal })
    if (!answer.isNext || looks === most.looks) return answer
    if (run) lvRememberSnap21(task, answer.snapshot, run)
    if (!(await mayGoOn(answer.snapshot))) return null
    for (const line of tickedOn(answer.snapshot)) lines.add(line)
  }
}
