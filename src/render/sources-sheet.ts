/*
 * Fills the sheet of sources, shows it and puts it away again. Opening groups the sources by host,
 * paints one section for each, and then raises the sheet as a layer; a short timer afterwards
 * brings the cited row into view. The module keeps two things between calls, the function that
 * lowers the layer and the pending timer, and closing clears up both.
 */
import type { Source } from '#chats/messages/message-fields'
import { SITE_ICONS } from '#core/config'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { byId, findId } from '#kit/page'
import { wantsLessMotion } from '#kit/screen-size'
import { fmtDate68 } from '#render/dates'
import { hostOf, safeHref } from '#render/links'

let lower: (() => void) | undefined
let marking: ReturnType<typeof setTimeout> | undefined

/** Lists what an answer rests on, site by site. `focus` is the number of a citation to be found in it, or 0. */
export function openSourcesSheet(sources: readonly Source[], focus = 0): void {
  const sheet = findId('sourcesSheet')
  const list = findId('sourcesList')
  if (!sheet || !list || !Array.isArray(sources)) return
  const sites = new Map<string, Source[]>()
  for (const [place, source] of sources.entries()) {
    const host = hostOf(source.url)
    // The place is only a default: the spread comes second, so a source with an `n` of its own
    // keeps it. Citations therefore still match after grouping. Sites stand in the order in which
    // they first appear.
    sites.set(host, [...(sites.get(host) ?? []), { n: place + 1, ...source }])
  }
  paint(
    list,
    Array.from(sites, ([host, entries]) => site(host, entries, focus)),
  )
  listen(list)
  byId('sourcesScrim').classList.remove('hidden')
  sheet.classList.remove('hidden')
  // A sheet that is open already is painted anew but not raised twice, or the first function to
  // lower it would be lost.
  lower ??= raise(sheet, { close: closeSourcesSheet, focus: sheet })
  clearTimeout(marking)
  // The row is looked up when the timer fires, in whatever was painted last. Focus must not scroll
  // by itself, since that would cut across the smooth movement.
  marking = setTimeout(() => {
    const row = list.querySelector<HTMLElement>('[aria-current]')
    row?.scrollIntoView({ block: 'center', behavior: wantsLessMotion() ? 'instant' : 'smooth' })
    row?.focus({ preventScroll: true })
  }, 60)
}

export function closeSourcesSheet(): void {
  clearTimeout(marking)
  findId('sourcesScrim')?.classList.add('hidden')
  findId('sourcesSheet')?.classList.add('hidden')
  lower?.()
  lower = undefined
}

/** What listens already is not added once more. */
function listen(list: HTMLElement): void {
  // These are named functions of the module because the browser ignores a second listener only if
  // it is the same function; an arrow written here would pile up with each opening.
  byId('sourcesScrim').addEventListener('click', closeBeside)
  byId('sourcesClose').addEventListener('click', closeSourcesSheet)
  list.addEventListener('error', dropIcon, true)
}

function closeBeside({ target, currentTarget }: Event): void {
  // Clicks from elements inside the scrim bubble up to it as well, and those must not close the
  // sheet.
  if (target === currentTarget) closeSourcesSheet()
}

/** A site without an icon keeps its letter. */
function dropIcon({ target }: Event): void {
  ;(target as Element).remove()
}

function site(host: string, sources: Source[], focus: number): Markup {
  return html`<section><h3 class="section-head"><span>${host || 'Other'}</span></h3>${sources.map((source) => row(source, host, focus))}</section>`
}

function row({ n, url, title, snippet, date, isWritten }: Source, host: string, focus: number): Markup {
  // Read at each painting, so a service set later counts from the next opening. Without a host
  // there is nothing to ask for, and the letter or "?" stands alone.
  const icon = SITE_ICONS && host && !isWritten && `${SITE_ICONS}?domain=${encodeURIComponent(host)}&sz=64`
  const about = [host, fmtDate68(date)].filter(Boolean).join(' · ')
  const inner = html`<span class="src-icon" aria-hidden="true">${host[0]?.toUpperCase() ?? '?'}${
    icon && html`<img src="${icon}" alt="" loading="lazy" referrerpolicy="no-referrer">`
  }</span><span class="row-text" dir="auto"><strong>${title || url}</strong>${snippet && html`<small class="src-snippet">${snippet}</small>`}<small>${about}</small></span>`
  // 0 stands for no citation, so it must never match a row.
  const mark = focus !== 0 && n === focus && html` aria-current="true"`
  const href = safeHref(url)
  if (!href) return html`<div class="row src-row"${mark}>${inner}</div>`
  return html`<a class="row src-row" href="${href}" target="_blank" rel="noopener noreferrer"${mark}>${inner}</a>`
}
