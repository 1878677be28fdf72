/*
 * Draws the settings pane for which provider answers, with which model and effort, and which
 * services search, read pages and translate. `draw` takes the choices from `providersSettings20`
 * and the state of the keys from the relay's last word; `opened` asks the relay again and
 * repaints. A press finds its handler in `presses` by name, and the handler changes the same
 * settings object in place and saves it.
 */
import { hasOwnRelay } from '#assistant/known-models'
import {
  heldKey,
  providersRoutes20,
  providersSettings20,
  refreshProviderHealth20,
  relayKeys,
} from '#assistant/provider-settings'
import { repaint } from '#core/shows'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { pickRow, settingGroup } from '#kit/setting-rows'
import { isAble } from '#models/abilities'
import { resolveCatalog } from '#rules/wire/provider-catalogue'
import { DS_EFFORTS, type Effort, type ProviderRoute } from '#rules/wire/provider-routes'

/**
 * The context size from which a row says '1M context'.
 */
const million = 1_000_000

/** Whether the server holds the key of a provider that can be asked here. */
export function hasProviders(): boolean {
  // Unknown counts as no here, so this is false until the relay has confirmed a key.
  return Object.values(providersRoutes20()).some((route) => heldKey(route) === true)
}

export function draw(): Markup {
  const { activeRoute, routes, deepseek } = providersSettings20()
  // Relies on `activeRoute` naming a route that exists; the `route` press keeps to this, as its
  // ids are drawn from `routes`.
  const active = routes[activeRoute]!
  const rows = Object.entries(routes).map(([name, route]) =>
    pickRow({
      title: route.displayName || name,
      about: `${route.model} — ${keyState(route)}`,
      press: 'route',
      id: name,
      isChosen: name === activeRoute,
    }),
  )
  const efforts = DS_EFFORTS.map(
    (effort) =>
      html`<button type="button" data-press="effort" data-id="${effort}" aria-pressed="${String(effort === deepseek.effort)}">${effort[0]!.toUpperCase() + effort.slice(1)}</button>`,
  )
  return html`
    <div id="provRoutes20">${settingGroup('Answers when no other model is connected', rows)}</div>
    <div id="provModels20">${settingGroup('Its model', modelsOf(active).map(modelRow(active)), missingKey(active))}</div>
    <section class="setting-group"><h2>Reasoning effort</h2><div id="provEffort20" class="segments" role="group" aria-label="Reasoning effort">${efforts}</div></section>
    ${services.filter(({ isThere }) => isThere()).map(serviceGroup)}
    <p id="provKeys20" class="setting-note">Keys live on the relay, never in this app. ${inventory.map(keyLine).join(' ')}</p>`
}

function keyState(route: ProviderRoute): string {
  const held = heldKey(route)
  // Undefined is kept apart from false, so that a relay that has not spoken is not shown as one
  // without the key.
  if (held === undefined) return 'relay status unknown'
  return held === true ? 'key set on the relay' : 'no key on the relay yet'
}

/**
 * Warns only on a plain false; while the status is unknown the note stays empty.
 */
function missingKey(route: ProviderRoute): string {
  return heldKey(route) === false
    ? 'No key for this route on the relay yet — the model stays dormant until one is added. Everything else keeps working.'
    : ''
}

/**
 * What a row needs to know of a model. Without `ctx` the size counts as 0 and is not mentioned.
 */
interface Offered {
  id: string
  name: string
  modalities: string[]
  ctx?: number
}

/**
 * Only routes that speak 'deepseek' have a catalogue. Any other route, or an empty catalogue,
 * offers the one model already set, as text only.
 */
function modelsOf({ api, model }: ProviderRoute): Offered[] {
  const listed = api === 'deepseek' ? resolveCatalog().offered : []
  return listed.length > 0 ? listed : [{ id: model, name: model, modalities: ['text'] }]
}

/**
 * Takes the route first and returns the function that `map` calls for each model, so that a row
 * can tell whether it is the one in use. Text and image with a context of 1,000,000 reads 'text +
 * image · 1M context'.
 */
const modelRow =
  ({ model }: ProviderRoute) =>
  ({ id, name, modalities, ctx = 0 }: Offered): Markup =>
    pickRow({
      title: name,
      about: `${modalities.join(' + ')}${ctx >= million ? ' · 1M context' : ''}`,
      press: 'model',
      id,
      isChosen: id === model,
    })

/** Each is shown once the app can do what it is for. */
const services: readonly {
  /**
   * Both the entry in the settings and the name of the press, so it has to be a key of the
   * settings.
   */
  what: 'webSearch' | 'webFetch' | 'translator'
  title: string
  /**
   * A function, so that it is asked at each drawing and not once when the module loads.
   */
  isThere(): boolean
  /**
   * The first one is shown as chosen when the settings name none of these.
   */
  choices: readonly (readonly [id: string, name: string, about: string])[]
}[] = [
  {
    what: 'webSearch',
    title: 'Web search',
    isThere: () => isAble('search'),
    choices: [
      ['tavily', 'Tavily', 'the usual search service'],
      ['deepseek', 'DeepSeek', 'uses your DeepSeek key; billed per request'],
    ],
  },
  {
    what: 'webFetch',
    title: 'Page reading',
    isThere: () => isAble('pages'),
    choices: [
      ['jina', 'Jina', 'the usual page reader'],
      ['deepseek', 'DeepSeek', 'uses your DeepSeek key; billed per request'],
    ],
  },
  {
    what: 'translator',
    title: 'Translation',
    // On Vexora's own server a language model translates, whatever is chosen.
    isThere: () => !hasOwnRelay(),
    choices: [
      ['bing', 'Bing', 'free, no key'],
      ['google', 'Google', 'free, no key'],
    ],
  },
]

function serviceGroup({ what, title, choices }: (typeof services)[number]): Markup | null {
  const { provider } = providersSettings20()[what]
  // Only the display falls back to the first choice; the stored provider stays until a row is
  // pressed.
  const current = choices.some(([id]) => id === provider) ? provider : choices[0]![0]
  const rows = choices.map(([id, name, about]) =>
    pickRow({ title: name, about, press: what, id, isChosen: id === current }),
  )
  return settingGroup(title, rows)
}

/**
 * The middle entry is the name under which the relay reports the key, and the last is what the key
 * is used for.
 */
const inventory = [
  ['DeepSeek', 'deepseek', 'answering, search, page reading'],
  ['OpenAI', 'openai', 'answering when selected'],
  ['Anthropic', 'anthropic', 'answering when selected'],
  ['Gemini', 'gemini', 'mic transcription and the server voice'],
] as const

function keyLine([label, key, use]: (typeof inventory)[number]): string {
  const keys = relayKeys()
  // No keys at all is read as no answer yet. Once there are some, a key that is not among them
  // counts as not set.
  if (Object.keys(keys).length === 0) return `${label}: relay status unknown.`
  return `${label}: ${keys[key] === true ? 'set on the relay' : 'not set yet'} (${use}).`
}

export async function opened(): Promise<void> {
  // This does not fail when the relay cannot be reached, so the repaint follows in either case.
  await refreshProviderHealth20()
  repaint()
}

/** Every choice holds from the next question on. */
function choose(change: (settings: ReturnType<typeof providersSettings20>, id: string) => void): (id: string) => void {
  return (id) => {
    // The settings are fetched at the press, not when the handlers are made, and are changed
    // before `save` runs.
    change(providersSettings20(), id)
    save()
  }
}

/**
 * The names match the `press` of the rows and the `data-press` of the effort buttons; each handler
 * gets the id of what was pressed.
 */
export const presses = {
  route: choose((settings, id) => {
    settings.activeRoute = id
  }),
  model: choose(({ routes, activeRoute, deepseek }, id) => {
    const route = routes[activeRoute]!
    route.model = id
    // The `deepseek` settings hold a model too and are kept in step with the route; other routes
    // leave them alone.
    if (route.api === 'deepseek') deepseek.model = id
  }),
  effort: choose(({ routes, activeRoute, deepseek }, id) => {
    // Written in both places because a DeepSeek route answers with the effort in `deepseek`, and
    // any other route with its own.
    deepseek.effort = id as Effort
    routes[activeRoute]!.reasoningEffort = id as Effort
  }),
  ...Object.fromEntries(
    services.map(({ what }) => [
      what,
      choose((settings, id) => {
        // The type cannot tell which service `what` is here, so the id is not checked against it;
        // the ids drawn come from that service's `choices`.
        settings[what].provider = id as never
      }),
    ]),
  ),
}
