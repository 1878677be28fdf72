/*
 * Builds one record of functions through which the page drives the user's Chrome, and puts it on
 * the global object. The one-shot commands are made from the table of actions: each turns its
 * arguments into params with the table's ask and hands them to a Send. Status and settings come
 * from transport, and what belongs to the live picture comes from stream. Whoever needs commands
 * sent in another way calls callsThrough with a Send of their own and gets the same functions.
 */
import {
  type ActionName,
  type Actions,
  type AnswerOf,
  actions,
  type ChromeError,
  type FailedTab,
  type OpenedTab,
  streamActions,
} from '#browser/chrome/actions'
import * as stream from '#browser/chrome/stream'
import * as transport from '#browser/chrome/transport'
import { messageOf } from '#rules/text'

/** The user's own Chrome as a record of functions: one for each action of the table, each answers with a promise. */
type OneShot = Exclude<ActionName, 'getStatus' | 'startStream' | 'stopStream' | 'pauseStream' | 'resumeStream'>
/**
 * The arguments and the answer of each function are read off the table of actions, so an action
 * added there appears here without more typing.
 */
export type Calls = {
  [Name in OneShot]: (...given: Parameters<Actions[Name]['ask']>) => Promise<AnswerOf<Name>>
}

export type Send = (action: ActionName, params: object) => Promise<object>

/** With a way of sending that says whose commands they are. */
export function callsThrough(send: Send): Calls {
  // These are left out because transport and stream have their own functions for them.
  const names = (Object.keys(actions) as ActionName[]).filter(
    (name) => name !== 'getStatus' && !streamActions.has(name),
  )
  const calls = Object.fromEntries(
    names.map((name) => {
      const ask = actions[name].ask as (...given: unknown[]) => object
      // Because the function is async, an ask that throws on bad arguments gives a rejected
      // promise, just as a failed send does. Callers need one way of catching only.
      return [name, async (...given: unknown[]) => send(name, ask(...given))]
    }),
  ) as unknown as Calls
  // Taken out before it is replaced below. Calling calls.openTabs inside the new function would
  // call itself without end.
  const { openTabs } = calls
  calls.openTabs = async (urls) => {
    try {
      return await openTabs(urls)
    } catch (error) {
      // Only an action that the extension doesn't know leads to the slower way. After any other
      // error some tabs may already be open, and trying again would open them twice.
      if (!isUnknown(error as ChromeError)) throw error
      // The list comes from ask once more, so that both ways open the same addresses.
      return oneByOne(calls, actions.openTabs.ask(urls).urls ?? [])
    }
  }
  return calls
}

/** The extension is from before there was such an action. */
export function isUnknown({ mcCode, mcDetail, message }: ChromeError): boolean {
  const codes = ['unknown_action', 'unknown_command', 'not_supported']
  // The words are searched too, for an answer whose code says nothing of it: a detail of "Unknown
  // action: openTabs" is enough. The message is read only where the detail is empty.
  return codes.includes(mcCode) || /(?:unknown|no such) (?:action|command)/i.test(mcDetail || message)
}

/** For an extension from before there was a way to open several. */
async function oneByOne(calls: Calls, urls: string[]): Promise<AnswerOf<'openTabs'>> {
  const tabs: OpenedTab[] = []
  const failed: FailedTab[] = []
  // One after the other, so the tabs open in the order of the list. A failure is written down and
  // the loop goes on, which leaves each address in exactly one of the two lists.
  for (const url of urls) {
    try {
      const { tab, finalUrl = url, verified, complete } = await calls.openTab(url)
      // An answer without a tab id is a failure, since nothing could be done with that tab later.
      // What the answer leaves out is read differently: a missing verified counts as false, a
      // missing complete as true.
      if (tab?.id === undefined) failed.push({ url, error: 'action_failed', detail: 'The tab did not open.' })
      else tabs.push({ id: tab.id, url, finalUrl, verified: Boolean(verified), complete: complete !== false })
    } catch (error) {
      const { mcCode, mcDetail } = error as ChromeError
      failed.push({ url, error: mcCode || 'action_failed', detail: mcDetail || messageOf(error) })
    }
  }
  // Says ok even where each address has failed, so callers must look into failed.
  return { ok: true, tabs, failed }
}

const calls = callsThrough((action, params) => transport.send(action, params))

const { configure, validId, isAvailable, isConfigured, getStatus, getConnectionState, statusLine } = transport
const { openTab, openTabs, navigate, readText, click, type, fill, scroll, screenshot, getCurrentTab, listTabs } = calls
const { closeTab, pointTab, cancelTask, state, submit, findInPage, readFrames, groupTabs, ungroupTabs } = calls
const { batch, resumeBatch, goBack, goForward, duplicateTab, listWindows, hover, doubleClick, rightClick } = calls
const { drag, dropFile, key, selectOption, toggle, waitFor, evaluate, console, network, cookies } = calls
const { approve, setTaskId, setSnapshotVersion } = transport
const { startStream, stopStream, pauseStream, resumeStream } = stream
const { connectPort, disconnectPort, onFrame, onStreamStatus } = stream

/** Code outside the page reads the names in this order. */
export const myChrome = {
  ...{ configure, validId, isAvailable, isConfigured },
  // Takes any action by name with ready params, past the table's ask, and is the one here that
  // passes on a signal to stop it.
  send: (action: string, params: object = {}, signal?: AbortSignal) => transport.send(action, params, { signal }),
  ...{ getStatus, getConnectionState, statusLine },
  ...{ openTab, openTabs, navigate, readText, click, type, fill, scroll, screenshot, getCurrentTab, listTabs },
  ...{ closeTab, approve, pointTab, setTaskId, setSnapshotVersion, cancelTask, state, submit, findInPage, readFrames },
  ...{ startStream, stopStream, pauseStream, resumeStream, connectPort, disconnectPort, onFrame, onStreamStatus },
  ...{ groupTabs, ungroupTabs, batch, resumeBatch, goBack, goForward, duplicateTab, listWindows },
  ...{ hover, doubleClick, rightClick, drag, dropFile, key, selectOption, toggle, waitFor },
  ...{ evaluate, console, network, cookies },
}

export type MyChrome = typeof myChrome

/** The first one stays, with the id that it was given. */
export function publishMyChrome(): void {
  const page = globalThis as { Vexora?: { myChrome?: MyChrome; myChrome19?: MyChrome } }
  page.Vexora ??= {}
  // The second name points to whatever the first one holds by now, so both are the same record
  // even if an earlier script has set the first.
  page.Vexora.myChrome ??= myChrome
  page.Vexora.myChrome19 ??= page.Vexora.myChrome
}
