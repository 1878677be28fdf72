/*
 * Draws two small pieces about the server that makes pictures or videos: a lamp with its state,
 * and a line about the key in use. Both read what `serverFor` knows at the time of drawing and
 * give null while that is unknown. Both carry `data-press="connect"`, which leads to the
 * connection.
 */
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import type { PictureMaker } from '#rules/wire/picture-routes'
import { nameOfModel, serverFor } from '#studio/makers'
import type { GenModel, Surface } from '#studio/types'

const asDay = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' })

/**
 * The order counts: a refused key is named before the general "Not ready", even if `missing` has a
 * text as well.
 */
function labelOf({ address, missing, hasKey, refusesKey }: PictureMaker): string {
  if (!address) return 'Add key'
  if (refusesKey) return 'Key refused'
  if (missing) return 'Not ready'
  return hasKey ? 'Your key' : 'Ready'
}

/** Shows before the press whether the server and its key work. It pulses while something is made. */
export function keyLamp(surface: Surface): Markup | null {
  const server = serverFor(surface)
  if (!server) return null
  const label = labelOf(server)
  const isBusy = state.genRuns136.list.some(({ status }) => status === 'running')
  // The reason when something is missing, otherwise the address.
  const about = server.missing || server.address
  return html`<button type="button" id="genKeyLamp138" data-ready="${String(!server.missing)}" data-busy="${String(isBusy)}" data-press="connect" title="${about}" aria-label="${label} — ${about}"><i></i><span class="gen-keylamp-label138">${label}</span></button>`
}

/** "gpt-image-1 · api.openai.com · saved 4 Mar 2026". The key itself never comes here. */
export function keyLine(surface: Surface, model?: GenModel): Markup | null {
  // The empty object stands in while no server is known; `hasKey` is then undefined and the line
  // is left out.
  const { hasKey, missing, address, since } = serverFor(surface) ?? {}
  if (!hasKey || missing) return null
  // Parts that are absent drop out along with their separator: without a model and a date, only
  // the address remains.
  const parts = [model && nameOfModel(model), address, since && `saved ${asDay.format(since)}`]
  return html`<p id="genKeyLine189" class="setting-note"><span id="genKeyLineText189">${parts.filter(Boolean).join(' · ')}</span> <button type="button" id="genKeyManage189" class="button quiet" data-press="connect">Manage key</button></p>`
}
