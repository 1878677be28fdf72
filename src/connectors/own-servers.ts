/*
 * Draws the form for adding a server of one's own, saves what was entered, and tries a server with
 * one greeting. Typed text stays in the page's fields until a press reads it, while `view` holds
 * the message, the chosen sign-in and whether a test is running. Adding stores a record and
 * repaints; testing asks the app's own route and has `outcome` turn the answer into one sentence.
 * The members of `presses` and `changes` bear the names that the form's attributes use.
 */
import { aboutOwnServer, type SignInMode, signIns } from '#connectors/about-own-server'
import { asJson, askServer } from '#connectors/ask-service'
import { type CustomConnector, customConnectors, keepCustomConnectors } from '#connectors/records'
import { connRow76 } from '#connectors/screen'
import { connectorView } from '#connectors/screen-state'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { byId } from '#kit/page'
import { isScreenShown } from '#kit/screen'
import { isRecord, recordOf } from '#rules/record'
import { cut, inQuotes, oneLine, safely, textOf } from '#rules/text'
import type { OwnServerAnswer } from '#rules/wire/service-routes'

/**
 * Shared by drawing, adding and testing. The typed key is never copied into it, so no drawing can
 * write the key into the markup.
 */
const view = { message: '', isTesting: false, mode: 'none' as SignInMode }

/** Where the user adds servers of their own, and sees whether one answers. */
export function draw(): Markup {
  // The key field is hidden and not left out in the other modes, because adding and closing empty
  // it by its id whatever the mode is.
  return html`
    <form class="setting-form" data-submit="add" novalidate>
      <label class="field">Name <input id="customConnName76" class="input" placeholder="My MCP server" autocomplete="off" /></label>
      <label class="field">Server URL <input id="customConnUrl76" class="input" type="url" placeholder="https://example.com/mcp" autocomplete="off" autocapitalize="off" spellcheck="false" /></label>
      <label class="field">Sign-in <select id="customConnAuth76" class="input" name="mode">${Object.entries(
        signIns,
      ).map(
        ([value, name]) => html`<option value="${value}" ${value === view.mode && html`selected`}>${name}</option>`,
      )}</select></label>
      <input id="customConnKey76" class="input" type="password" aria-label="API key" placeholder="API key (used for the test only — not saved)" autocomplete="off" ${view.mode !== 'bearer-api-key' && html`hidden`} />
      <div class="setting-buttons">
        <button id="customConnAdd76" class="button primary">Add service</button>
        <button type="button" id="customConnTest76" class="button" data-press="test" ${view.isTesting && html`disabled`}>Test connection</button>
      </div>
      <p id="customConnMsg189" class="setting-note" role="status">${view.message}</p>
    </form>
    <section class="setting-group" ${customConnectors().length === 0 && html`hidden`}>
      <h2 id="customConnListLabel189">Your own services</h2>
      <div id="customConnList189" class="rows">${customConnectors().map(connRow76)}</div>
    </section>`
}

const field = (id: string) => byId<HTMLInputElement>(id)
const isSecure = (url: string) => /^https:\/\//i.test(url)

/** False when something is missing. */
export function connAddCustom76(): boolean {
  // Trimmed before it is cut, so blanks don't use up the 80 characters, and a name of blanks alone
  // becomes empty and is refused below.
  const name = cut(field('customConnName76').value.trim(), 80)
  const url = field('customConnUrl76').value.trim()
  if (!name || !isSecure(url)) {
    view.message = 'Give the service a name and a server URL starting with https://.'
    return false
  }
  // The key is not part of the record; only the kind of sign-in is described there.
  const added: CustomConnector = {
    id: freeId(),
    name,
    url,
    ...aboutOwnServer(view.mode),
  }
  keepCustomConnectors([...customConnectors(), added])
  // Reached only once the record is stored. A refused press has returned before, so the user can
  // mend what was typed.
  for (const id of ['customConnName76', 'customConnUrl76', 'customConnKey76']) field(id).value = ''
  Object.assign(view, { message: '', mode: 'none' })
  connectorView.note = ''
  repaint()
  notify20('done', `${inQuotes(name)} is added.`)
  return true
}

/** Two may be added within one millisecond, as after a double press. */
function freeId(): string {
  // If `custom-1000` and `custom-1001` are taken and the clock says 1000, the loop counts up to
  // `custom-1002`.
  const taken = customConnectors().map(({ id }) => id)
  let time = Date.now()
  while (taken.includes(`custom-${time}`)) time += 1
  return `custom-${time}`
}

/** Sends one greeting to the server that was typed in. A key goes along with it and is kept nowhere. */
export async function testCustomConn190(): Promise<void> {
  const url = field('customConnUrl76').value.trim()
  // Text left in the hidden field after a change of mode is not sent.
  const key = view.mode === 'bearer-api-key' ? field('customConnKey76').value : ''
  if (!isSecure(url)) {
    view.message = 'Give the service a server URL starting with https:// first.'
  } else if (view.mode === 'bearer-api-key' && !key) {
    view.message = 'Paste the API key to test with Bearer sign-in — it is only used for this test and is not saved.'
  } else {
    // Painted before the wait, so that the button is disabled while the request runs.
    Object.assign(view, { message: 'Testing…', isTesting: true })
    repaint()
    // Taken before the wait: the user may choose another sign-in meanwhile, and the answer belongs
    // to the one that was tested.
    const { mode } = view
    const { body } = await askServer('/api/connectors/own-server', asJson({ url, ...(key && { key }) }))
    Object.assign(view, {
      message: outcome(readGreeting(recordOf(body)), mode),
      isTesting: false,
    })
  }
}

/**
 * Only a plain `true` counts as reached. An answer without `ok` therefore reads as a server that
 * couldn't be reached, and not as a late one.
 */
function readGreeting({ ok, status, type, text, isLate }: Record<string, unknown>): OwnServerAnswer {
  if (ok !== true) return { ok: false, isLate: isLate === true }
  return { ok, status: Number(status), type: textOf(type), text: textOf(text) }
}

/** Whoever runs that server may have it say anything, and not so much that nobody sees any more who says it. */
const saidThere = (words: unknown) => inQuotes(cut(oneLine(String(words)), 120))

/** What the answer to a greeting means. */
export function outcome(answer: OwnServerAnswer, mode: SignInMode): string {
  if (!answer.ok) {
    return answer.isLate
      ? 'The server did not answer within 10 seconds.'
      : 'Could not reach it — the server may be down, or stand somewhere else.'
  }
  const { status, type, text } = answer
  // Stands before the general check of the status, which would otherwise report 401 and 403 as a
  // bare number without advice.
  if (status === 401 || status === 403) {
    return mode === 'oauth-2.1'
      ? 'The server asked for an OAuth sign-in — the test stops here.'
      : `The server refused the request (HTTP ${status}) — check the key, or pick OAuth 2.1 if the server signs in that way.`
  }
  if (status < 200 || status > 299) {
    return `The server answered HTTP ${status} — it did not answer like an MCP server.`
  }
  // An event stream wraps its JSON in lines such as `data: {"result":{}}`, which `JSON.parse`
  // refuses. It is therefore searched for telling words, and before the parsing below.
  if (/text\/event-stream/i.test(type)) {
    return /serverInfo|"result"/.test(text)
      ? 'Reachable — the server answers as an MCP server.'
      : 'Reachable — the server answers, but the first reply did not look like an MCP initialize answer.'
  }
  if (!text) return 'Reachable — the server answered with an empty reply.'
  // Text that is no JSON becomes null here, finds neither name nor error, and ends at the last
  // sentence, as `<html>` does.
  const { result, error } = recordOf(safely(() => JSON.parse(text) as unknown, null))
  const { name } = recordOf(recordOf(result).serverInfo)
  if (name) return `Reachable — ${saidThere(name)} answered.`
  if (error) {
    // An error may be a bare text or an object. `{"code":-32600}` has no message and is told as
    // “-32600”; an empty object as “unknown”.
    const { message, code } = isRecord(error) ? error : { message: error, code: '' }
    return `The server answered with an error: ${saidThere(message || code || 'unknown')}.`
  }
  return 'Reachable — the server answered, but not as an MCP server.'
}

export const presses = {
  add(): void {
    // On a phone the list of those that were added stands below.
    if (connAddCustom76() && isScreenShown('settingsDesktop76')) late.openSettingsScreen76?.('connectors')
  },
  test: testCustomConn190,
  open: (id: string): void => void late.openConnDetail64?.(id),
}

export const changes = {
  mode(value: string): void {
    // `hasOwn` keeps out inherited names such as `toString`; whatever is no known sign-in falls
    // back to `none`.
    view.mode = Object.hasOwn(signIns, value) ? (value as SignInMode) : 'none'
  },
}

/** What was typed for a test and not used is nobody's business. */
export function closed(): void {
  // The field is emptied by hand because `view` doesn't hold the key, so resetting `view` wouldn't
  // remove it.
  field('customConnKey76').value = ''
  view.message = ''
}
