/*
 * Signs in to the site a task is waiting at, using the saved login, once its button is pressed.
 * signIn first rules out cases where it won't fill anything in, then looks for lines on the page
 * that would bind the user and asks for leave. fillIn has the login sent and turns the outcome
 * into a reason for the user, or into nothing when the task goes on or waits for a code. Since the
 * user can stop or take over during any wait, isOver is checked again after the waits, and the
 * record in read is shared by the checks of all pages.
 */
import { codeOf, whyOf } from '#browser/live/worker'
import { lvVaultId5, vaultAuth76 } from '#browser/logins/identity'
import { isRefused, siteOfWall } from '#browser/logins/known'
import {
  boundBy,
  leaveUnticked,
  nothingRead,
  type ReadThere,
  saidAtSignIn,
  signInQuestion,
} from '#browser/run/bound-by-signing-in'
import { fillInLogin } from '#browser/run/fill-in-login'
import { continueTask } from '#browser/run/take-over'
import { browserSays, quotes } from '#browser/says'
import { waitForCode } from '#browser/task/codes'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'
import { handTo, type Snapshot } from '#browser/task/task-record'
import { lvRememberSnap21 } from '#browser/task/what-was-seen'
import type { BrowserTask } from '#chats/browser-cards'
import { vexoChatOfMsg70 } from '#chats/message'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { withoutStrokes } from '#rules/language/literal'
import { lvBankHost13 } from '#rules/pages/browser-address'
import { browserPermValue107 } from '#rules/pages/browser-permissions'
import { SHARED } from '#rules/pages/browser-profiles'
import { normalizeVaultHost20 } from '#rules/pages/saved-logins'
import type { SignedIn } from '#rules/wire/live-view-routes'
import { asksAlways, permsLoad6 } from '#tools/permission-store'
import { permAsk6 } from '#tools/permissions'
import { toolsSays } from '#tools/says'

/** Those whose button has been pressed: a second press changes nothing. */
const underWay = new WeakSet<Message>()

export async function lvVaultLogin5(message: Message): Promise<void> {
  if (underWay.has(message)) return
  // Marked before the first await, so two presses in a row can't both get through. The finally
  // below frees the message after a failure too, and the button works again.
  underWay.add(message)
  await signIn(message).finally(() => underWay.delete(message))
}

/** Signs in with the saved login. The server fills it in: the password never comes here. */
async function signIn(message: Message): Promise<void> {
  const task = message.lvTask
  if (task?.status !== 'needs-you') return
  const host = siteOfWall(task)
  const tell = (line: string) => lvLine5(message, line)
  // Comes before the permission rule is read, so allowing saved logins doesn't open banks.
  if (lvBankHost13(host)) return tell(sentences.bank)
  if (task.mcMode19) {
    task.mcFailed19 = true
    return tell(sentences.ownChrome)
  }
  const rule = browserPermValue107(permsLoad6(), 'credentials', host)
  if (rule === 'deny') return tell(sentences.never)

  // Kept from the start: if task.gen32 differs later, the task has moved on and this sign-in no
  // longer belongs to it.
  const { gen32 } = task
  const run = lvRt5.get(message)
  // The user may stop the task, or go on by hand, while it waits for something here.
  const isOver = () => task.ended || task.gen32 !== gen32 || run?.stopped || task.status !== 'needs-you'
  const scope = normalizeVaultHost20(host)
  const chatId = vexoChatOfMsg70(message) ?? undefined
  const chat = chatId ? state.chats[chatId] : openChat()
  const words = toolsSays(chat)
  // Whoever allows it for good has agreed to be signed in, and not to a contract that this takes.
  const read = nothingRead()
  // The default is worked out at each call, so boundOn() takes the page the run has seen last,
  // while a later step passes its own. Without a run, a chat or a page the list is empty.
  const boundOn = async (page = run?.seen?.page) =>
    run && chat && page ? boundBy({ chat, run }, saidAtSignIn({ chat, task }, page, read)) : []
  // One binding line is enough to turn agreed off and forceAsk on, even under an allow rule. With
  // no such line, allow passes as agreed unless asksAlways('web') holds.
  const ask = (question: string, detail: string, bound: readonly string[]) =>
    permAsk6('vault', question, detail, scope, {
      // The button has been pressed, and that is enough for whoever allows it, unless each sign-in is to be asked about.
      agreed: rule === 'allow' && !asksAlways('web') && bound.length === 0,
      forceAsk: bound.length > 0,
      chatId,
      signal: run?.stop.signal,
    })
  const bound = await boundOn()
  if (isOver()) return
  const detail = [quoted(bound), words('permission.loginDetail', { task: detailFor(task) })].filter(Boolean)
  const isAllowed = await ask(words('permission.login', { site: host }), detail.join('\n\n'), bound)
  // Checked before the answer is looked at: when the task is over, neither a yes nor a no has any
  // effect or adds a line.
  if (isOver()) return
  if (!isAllowed) return tell(sentences.declined)

  tell('Signing in with your saved login…')
  if (run) handTo(run, 'paused')
  // The callback is for a page that comes up during the sign-in, such as one that asks for the
  // password after the name. It asks again only if that page has binding lines.
  const trouble = await fillIn(message, host, isOver, read, async (next) => {
    const more = await boundOn(next)
    // True for a task that is over is no leave to go on: fillIn joins this result with its own
    // check of isOver.
    if (more.length === 0 || isOver()) return true
    const question = signInQuestion(browserSays(task), next)
    // After a no, leaveUnticked has the last word on whether the sign-in may still go on.
    return (await ask(question, quoted(more), more)) || leaveUnticked(more, read)
  })
  // No trouble means that the task goes on or waits for a code, so the page must not be handed to
  // the user here.
  if (!trouble || isOver()) return
  // The page is the user's again.
  if (run) handTo(run, 'user')
  tell(`${trouble} You can take over and sign in yourself.`)
}

const quoted = (lines: readonly string[]) => withoutStrokes(quotes(lines, browserSays(openChat())).join('\n\n'))

/** Why it didn't work, for people. Nothing when the task goes on, or waits for something else. */
async function fillIn(
  message: Message,
  host: string,
  isOver: () => unknown,
  read: ReadThere,
  mayGoOn: (page: Snapshot) => Promise<boolean>,
): Promise<string | undefined> {
  const task = message.lvTask!
  const run = lvRt5.get(message)
  let answer: SignedIn | null
  try {
    // A function, not a finished object: each call gets its token from vaultAuth76 anew, so one
    // that has run out meanwhile isn't sent.
    const login = async () => ({ action: 'login', vaultId: lvVaultId5(), host, ...(await vaultAuth76()) }) as const
    answer = await fillInLogin(
      task,
      run,
      run?.seen?.page,
      login,
      read,
      async (next) => (await mayGoOn(next)) && !isOver(),
    )
  } catch (error) {
    // Comes first, so an error that arrives after the task is over is not reported as a failed
    // login.
    if (isOver()) return undefined
    // Not a failure: the site wants a code, and waitForCode takes over from here.
    if (codeOf(error) === 'needs_you') {
      waitForCode(message, host)
      return undefined
    }
    if (codeOf(error) !== 'SESSION_GONE')
      return `The saved login couldn't be used (${whyOf(error).replace(/\.$/, '')}).`
    // The server ends pages that nobody has used for a while. The task opens its own anew, and stands there again.
    lvLine5(message, 'The page was closed meanwhile. I open it again: press the button once more then.')
    continueTask(message)
    return undefined
  }
  if (isOver()) return undefined
  // No answer means that the login was held back, for instance because the user said no to a
  // contract on the next page.
  if (!answer) return "I haven't given the site your password."
  const { snapshot, loggedIn } = answer
  if (!snapshot) return 'I could not read the page after signing in — the browser did not answer.'
  // Remembered before the outcome is judged, so the task knows the page after a refusal as well.
  if (run) lvRememberSnap21(task, snapshot, run)
  // Only a plain false counts as not signed in. When loggedIn is missing, the text and walls of
  // the page decide.
  if (loggedIn === false || isRefused(snapshot))
    return "The saved login didn't get you in — the site may have changed its form."
  lvLine5(message, 'Signed in — continuing.')
  continueTask(message)
  return undefined
}

/**
 * The tests match how bank, ownChrome and never begin, so a new wording there has to change them
 * too.
 */
const sentences = {
  bank: "I won't fill the saved login on a bank or financial site — but the site itself is open: you can read it and move around in the browser. Sign in yourself there, then press Done and I'll continue.",
  ownChrome:
    'I won\'t fill passwords into your Chrome. I can open this page in Vexora’s browser instead and sign in there with your saved login — tap "Switch to Vexora’s browser" and I\'ll start over there.',
  never:
    "Saved logins are set to Never allow for the browser, so I won't fill one here — take over and sign in yourself instead.",
  declined: 'You chose not to use the saved login — take over and sign in yourself instead.',
}

function detailFor({ profile107, profile77 }: BrowserTask): string {
  // profile107 goes before profile77. The note about separate profiles is left out for the shared
  // profile and where none is set.
  const profile = profile107 || profile77
  const own =
    profile && profile !== SHARED
      ? ` (in your "${profile}" browser profile — profiles are separate from this device and from your connected accounts, so a sign-in in one profile never carries into another)`
      : ''
  return `Vexora wants to share the login you saved for this site with the site itself: it fills the real sign-in form from the secure store. The password goes straight into the site — it is never shown and never sent to the AI.${own}`
}
