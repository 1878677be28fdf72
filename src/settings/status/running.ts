/*
 * Gathers the work in progress from every room, draws it as rows and sums it up in one line.
 * `runningNow148` asks the sources anew on each call, so nothing is cached between drawing and
 * stopping. `drawRunning` hands one list and one `now` to both the line and the rows, so their
 * times agree.
 */
import { VexoraActivity102 } from '#core/done-by-itself'
import { guard } from '#core/guard'
import { type RunningSource, type RunningWork, workKinds } from '#core/running-work'
import { html, type Markup } from '#kit/markup'
import { settingGroup } from '#kit/setting-rows'
import { shortenTitle } from '#rules/text'
import { fmtDur } from '#rules/time/durations'
import { settingsSays } from '#settings/says'
import { entryButton, entryRow } from '#settings/status/entries'

/** What each room brings is described in `core/running-work.ts`. It comes with this screen, and not before. */
const sources = Object.entries(import.meta.glob<RunningSource>('../../*/running-now.ts', { eager: true }))

/** The latest first; what has no known start comes last. A room that fails costs only its own rows. */
export function runningNow148(): RunningWork[] {
  // `guard` gives an empty list for a source that throws, so the others still show.
  const works = sources.flatMap(([file, source]) => guard(`Asking ${file}`, source.runningNow, []).map(inItsLanguage))
  // An unknown start is 0, which sorts behind any real time.
  return works.sort((one, other) => other.startedAt - one.startedAt)
}

function inItsLanguage(work: RunningWork): RunningWork {
  const { retell } = settingsSays(work.said)
  const { title, headline } = work
  // A headline is retold only where there is one; without it `liveStatusNow148` builds its own
  // from title and about.
  return { ...work, title: retell('running', title), ...(headline && { headline: retell('running', headline) }) }
}

/** The one thing that matters most, and for how long it has been going on. */
export function liveStatusNow148(works: readonly RunningWork[], now: number): string {
  // Trouble goes before any kind of work and is shown alone, without a time.
  const trouble = works.find((work) => work.trouble)?.trouble
  if (trouble) return trouble
  // The order of `workKinds` decides first, and within a kind the order of `works`. A generation
  // with start 0 thus goes before a build begun at 5000.
  const first = workKinds.map((kind) => works.find((work) => work.kind === kind)).find(Boolean)
  if (first) {
    // The default for `headline` uses `title` and `about`, so they must stand before it in the
    // pattern. A build about "verifying", begun at 5000 and seen at 8000, gives "build — verifying
    // — 3s".
    const { title, about, headline = about ? `${title} — ${about}` : title, startedAt } = first
    return startedAt ? `${headline} — ${fmtDur(now - startedAt)}` : headline
  }
  const last = guard('Reading what was done last', () => VexoraActivity102.read()[0], undefined)
  return last
    ? `Nothing running — last: ${shortenTitle(last.text, 80)} — ${fmtDur(now - last.at)} ago`
    : 'Nothing running'
}

export function drawRunning(now: number = Date.now()): Markup {
  const works = runningNow148()
  const rows = works.map((work) => runningRow(work, now))
  return html`
    <p class="status-now">${liveStatusNow148(works, now)}</p>
    ${settingGroup('Running now', rows)}`
}

function runningRow(work: RunningWork, now: number): Markup {
  const { id, kind, title, about, detail, startedAt, lastActivityAt, stop, stopName = 'Stop' } = work
  const line = [
    about,
    startedAt > 0 && `${kind === 'waiting' ? 'waiting' : 'running'} ${fmtDur(now - startedAt)}`,
    lastActivityAt && `last activity ${fmtDur(now - lastActivityAt)} ago`,
  ]
  return entryRow({
    key: id,
    title,
    lines: [line.filter(Boolean).join(' · '), detail],
    buttons: stop ? [entryButton(stopName, 'stop', id)] : [],
  })
}

/**
 * Finds the work by its id in a fresh list. If it has ended meanwhile, or can't be stopped,
 * nothing happens.
 */
export function stopRunning(id: string): unknown {
  return runningNow148()
    .find((work) => work.id === id)
    ?.stop?.()
}
