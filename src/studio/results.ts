import './results.late.css'
import { late } from '#core/late'
import { paintNow, shows } from '#core/shows'
import { state } from '#core/state'
import { type KeyedRow, paintRows } from '#kit/keyed-rows'
import { html, type Markup } from '#kit/markup'
import { onPress } from '#kit/page'
import { madeFileHere } from '#relay/made-file'
import { genStartClock136 } from '#studio/clocks'
import { genArtFor138 } from '#studio/colours-until-there'
import { addToChat, genCancelRun136, genFailureText136, genRetryRun136, genRunGet136 } from '#studio/order'
import { genFileName137, genSaveFile137 } from '#studio/save-file'
import type { RunRecord, RunRow } from '#studio/types'

/** The gallery has the others. */
const mostRuns = 24

/** Shows in this element what was ordered, newest first, for as long as the page lives. */
export function showResults(area: HTMLElement): void {
  const paint = () => {
    const kept = state.genRuns136.list.filter(({ isTemporary }) => !isTemporary)
    const runs = kept.sort((one, other) => other.createdAt - one.createdAt).slice(0, mostRuns)
    area.classList.toggle('hidden', runs.length === 0)
    paintRows(
      area,
      runs.flatMap((run) => run.rows.map((row): KeyedRow => [row.id, tile(run, row)])),
    )
    if (runs.some(({ status }) => status === 'running')) genStartClock136()
  }
  onPress(area, {
    'data-gen-cancel': genCancelRun136,
    'data-gen-retry': retry,
    'data-gen-view': (url) => late.openLightbox?.(url),
    'data-gen-save': (id) => void save(id),
    'data-gen-chat': (id) => {
      const { run, row } = resultOf(id) ?? {}
      if (run && row) addToChat({ ...run, id, url: row.url })
    },
  })
  // Neither bubbles, and both are heard on the way down.
  area.addEventListener('load', (event) => noteSize(event.target as HTMLImageElement), true)
  shows(paint)
  paint()
}

function tile(run: RunRecord, row: RunRow): Markup {
  if (row.status === 'running') return waiting(run, row)
  return row.status === 'completed' && row.url ? done(run, row) : failed(run, row)
}

function waiting({ id, modelLabel, createdAt, ratio, kind }: RunRecord, row: RunRow): Markup {
  const look = `--ratio: ${ratio || 1}; background: ${genArtFor138(row.id, kind)}`
  const number = id.slice(id.lastIndexOf('-') + 1)
  return html`<div class="gen-run136 gen-run-running136" id="pending-${number}-${row.offset}" data-gen-row="${row.id}" role="status" style="${look}" aria-label="${modelLabel} rendering"><p class="gen-run-line">${modelLabel} · Rendering</p><span class="gen-run-clock136" data-gen-started="${createdAt}"></span><button type="button" class="button quiet" data-gen-cancel="${id}" aria-label="Cancel this generation">Cancel</button></div>`
}

function done({ kind, prompt, meta, ratio }: RunRecord, { id, url: made }: RunRow): Markup {
  const url = madeFileHere(made)
  const words = prompt.slice(0, 140)
  const media =
    kind === 'video'
      ? html`<video controls playsinline preload="metadata" src="${url}" aria-label="${words}"></video>`
      : html`<button type="button" class="gen-run-picture" data-gen-view="${url}"><img src="${url}" alt="${words}" loading="lazy" style="aspect-ratio: ${ratio || 'auto'}"></button>`
  return html`<div class="gen-run136 gen-run-done136" data-gen-row="${id}" data-gen-size="${ratio}">${media}<p class="gen-run-line">${meta}</p><div class="gen-run-actions"><a class="button quiet" href="${url}" target="_blank" rel="noopener noreferrer">View full</a><button type="button" class="button quiet" data-gen-save="${id}">Download</button><button type="button" class="button quiet" data-gen-chat="${id}">Add to chat</button></div></div>`
}

function failed({ id, modelLabel }: RunRecord, { id: row, status, error }: RunRow): Markup {
  return html`<div class="gen-run136 gen-run-failed136" data-gen-row="${row}" role="alert"><p class="gen-run-line">${modelLabel || 'Image'} — generation failed</p><p class="gen-run-why">${genFailureText136(status, error)}</p><button type="button" class="button quiet" data-gen-retry="${id}" aria-label="Retry this generation">Retry</button></div>`
}

/** Some servers make another size than the one that was asked for. */
function noteSize(picture: HTMLImageElement): void {
  const tile = picture.closest<HTMLElement>('[data-gen-size]')
  const { naturalWidth: width, naturalHeight: height } = picture
  const line = tile?.querySelector('.gen-run-line')
  if (!line || !width || !height || tile?.dataset.genSize === `${width} / ${height}`) return
  line.textContent = [line.textContent, `${width}×${height}`].filter(Boolean).join(' · ')
}

/** What has come, or may still come, needn't be made again. */
function retry(id: string): void {
  const failed = genRunGet136(id)?.rows.filter(({ url, status }) => !url && status !== 'running')
  genRetryRun136(id, failed?.length)
  paintNow()
  document.querySelector<HTMLElement>('#genPrompt133')?.focus()
}

function resultOf(id: string): { run: RunRecord; row: RunRow; place: number } | null {
  const run = state.genRuns136.list.find(({ rows }) => rows.some((row) => row.id === id))
  const place = run?.rows.findIndex((row) => row.id === id) ?? -1
  return run && place >= 0 ? { run, row: run.rows[place]!, place } : null
}

async function save(id: string): Promise<void> {
  const { run, row, place = 0 } = resultOf(id) ?? {}
  if (!run || !row) return
  const url = madeFileHere(row.url)
  if (!(await genSaveFile137(url, genFileName137({ ...run, url }, place)))) {
    window.open(url, '_blank', 'noopener,noreferrer')
  }
}
