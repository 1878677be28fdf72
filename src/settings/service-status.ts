/*
 * Shows in a sheet whether the relay answers and which services are set up. A refresh loads the
 * nodes and asks the browser at the same time, then reads the outcome from the shared `relay`
 * state. It leaves one word in `answers.services` and repaints, also when the sheet isn't there;
 * only the details need the sheet.
 */
import { guard } from '#core/guard'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html, type Markup, paint } from '#kit/markup'
import { findId } from '#kit/page'
import { RELAY65 } from '#relay/deployment'
import { lvPost5 } from '#relay/live-view'
import { loadNodes76, state as relay } from '#relay/nodes'
import { answers } from '#settings/last-checks'

/**
 * Given to both checks. They run side by side, so their waiting doesn't add up.
 */
const patience = 5000

/** By the name that the relay gives each of its services. */
const services: Record<string, string> = {
  pollinations: 'Pollinations',
  gemini: 'Gemini',
  tavily: 'Tavily',
  firecrawl: 'Firecrawl',
  tokenharbor: 'TokenHarbor',
  zai: 'Z.ai',
  browse: 'Browser',
  deepseek: 'DeepSeek',
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  groq: 'Groq',
  toptools: 'Top Tools',
  openrouter: 'OpenRouter',
  opencode: 'OpenCode',
  workersai: 'Workers AI',
}

export function openServiceStatus(): void {
  const body = openSheet132(
    'Service status',
    html`<div id="serviceStatusBody76" class="sheet-text service-status" aria-live="polite"><p>Checking services…</p></div>
      <div class="dialog-buttons">
        <button type="button" class="button" data-refresh>Refresh</button>
        <button type="button" class="button primary" data-done>Done</button>
      </div>`,
  )
  body?.querySelector('[data-refresh]')?.addEventListener('click', refreshServiceStatus76)
  body?.querySelector('[data-done]')?.addEventListener('click', closeSheet132)
  // The first check starts without a click. Nothing waits for it, since it paints its own result.
  void refreshServiceStatus76()
}

export async function refreshServiceStatus76(): Promise<void> {
  const body = findId('serviceStatusBody76')
  if (body) paint(body, html`<p>Checking relay and service setup…</p>`)
  // Each check turns its failure into a value, `false` or `undefined`, so one that fails doesn't
  // take the other's answer with it.
  const [isChecked, browse] = await Promise.all([
    guard('Checking the services', async () => Boolean(await loadNodes76(patience)), false),
    // The browser answers for itself: the relay knows nothing of it.
    lvPost5('/limits', null, patience).then(
      ({ browser }) => browser?.ready,
      () => undefined,
    ),
  ])
  const health = relay.health[RELAY65]
  const isUp = health?.ok === true
  // One live node, or the main backend alone, is enough for “Online”. “Check” means that the check
  // went through and found neither, “Unknown” that it didn't go through.
  answers.services = isChecked ? (relay.live.length > 0 || isUp ? 'Online' : 'Check') : 'Unknown'
  repaint()
  if (!body) return
  paint(
    body,
    isChecked
      ? describe(isUp, browse)
      : html`<p>Could not check the service status right now. Check your connection and try again.</p>`,
  )
}

function describe(isUp: boolean, browse: boolean | undefined): Markup {
  const { health } = relay
  // A server that also works while the page is closed stands among the nodes.
  const nodes = relay.live.filter((base) => base !== RELAY65)
  // The main backend's record goes first, then that of whichever node comes first. With no record
  // at all the empty object keeps this from throwing, and the relay's services come out as
  // unknown.
  const { providers, outside } = health[RELAY65] ?? Object.values(health)[0] ?? {}
  // Later entries win: where a name is in several, `providers` overrides `browse`, and that
  // overrides `outside`.
  const isSetUp: Record<string, boolean | undefined> = { ...outside, browse, ...providers }
  // The main backend isn't counted as a node: if it and two others are live, this says 2.
  const reached =
    nodes.length > 0 || isUp
      ? `${nodes.length} fleet node(s) responded; main backend ${isUp ? 'responded' : 'did not respond'}.`
      : 'No relay node responded to the latest check.'
  // Goes by the names in `services`, so a service that the relay reports but that isn't listed
  // there doesn't show. `String` makes a key of the value: `false` gives “not configured”, while
  // `undefined` finds no entry and gives “status unknown”.
  const lines = Object.entries(services).map(([key, name]) => {
    const word = { true: 'configured', false: 'not configured' }[String(isSetUp[key])] ?? 'status unknown'
    return html`<li>${name}: ${word}</li>`
  })
  return html`<p>${reached}</p>
    <p>${nodeReplies(nodes)}</p>
    <h3>Service setup</h3>
    <ul>${lines}</ul>
    <p>This checks relay reachability and whether service credentials are configured. It does not guarantee that an upstream provider is currently answering.</p>`
}

function nodeReplies(nodes: readonly string[]): string {
  if (nodes.length === 0) {
    return 'Node replies are off — no fleet node is up, so questions answer here.'
  }
  // `VexoJobs20` may not be there yet; the whole chain then gives `undefined`, which counts as 0.
  // Only jobs of the type `turn` are counted.
  const waiting = late.VexoJobs20?._readPending().filter(({ type }) => type === 'turn').length ?? 0
  // Brings its own leading space, so that nothing is left over at the end of the sentence when no
  // reply waits.
  const told = waiting > 0 ? ` ${waiting} node ${waiting === 1 ? 'reply' : 'replies'} waiting.` : ''
  return `Node replies are on — a plain question can be answered by a fleet node and the reply waits for you.${told}`
}
