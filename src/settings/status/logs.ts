/*
 * Draws the Logs tab: a switch, the console lines if it is on, and the latest activity. `showLogs`
 * and `chooseLevel` change only `shown`, which the next `drawLogs` reads. Texts go through
 * `redactSecrets` while they are drawn, so a new row needs that call too.
 */
import { type LogLevel, logLevels, VexoraLogs129 } from '#core/console-log'
import { VexoraActivity102 } from '#core/done-by-itself'
import { html, type Markup } from '#kit/markup'
import { settingGroup, switchRow } from '#kit/setting-rows'
import { redactSecrets } from '#rules/safety/redact'
import { dateAndTime, emptyLine, entryRow } from '#settings/status/entries'

const mostLines = 100
const mostRows = 50

/** As long as the page lives. */
const shown: { isOn: boolean; level: LogLevel } = { isOn: false, level: 'INFO' }

export function drawLogs(): Markup {
  const done = VexoraActivity102.read().slice(0, mostRows)
  const rows = done.map(({ id, text, at }) =>
    entryRow({ key: id, title: redactSecrets(text), lines: [dateAndTime(at)] }),
  )
  // `settingGroup` gives nothing for an empty list of rows, so `??` puts the empty line in its
  // place.
  return html`
    ${settingGroup('', [switchRow({ title: 'Detailed logs', name: 'logs', on: shown.isOn })])}
    ${shown.isOn ? drawLines() : emptyLine('Detailed logs are off — turn them on to see the last console lines from this device.')}
    ${settingGroup('Activity', rows) ?? html`<section class="setting-group"><h2>Activity</h2>${emptyLine('Nothing yet.')}</section>`}`
}

function drawLines(): Markup {
  const levels = logLevels.map(
    (level) =>
      html`<button type="button" data-press="level" data-id="${level}" aria-pressed="${String(level === shown.level)}">${level}</button>`,
  )
  // The log ends with its newest line: the last hundred are taken first and then turned round.
  // Reversing first would keep the oldest.
  const lines = VexoraLogs129.list(shown.level).slice(-mostLines).reverse()
  const rows = lines.map(
    ({ at, level, text }) =>
      html`<div class="row"><span class="row-text status-log">${redactSecrets(text)}<small>${level} — ${new Date(at).toLocaleTimeString()}</small></span></div>`,
  )
  return html`
    <div class="setting-buttons status-levels">
      <div class="segments" role="group" aria-label="Least level">${levels}</div>
      <button type="button" class="button quiet" data-press="clearLogs">Clear</button>
    </div>
    ${settingGroup('', rows) ?? emptyLine('No log lines at this level yet.')}`
}

/**
 * Shows or hides the lines only; those logged while it was off appear as well.
 */
export function showLogs(on: boolean): void {
  shown.isOn = on
}

export function chooseLevel(level: string): void {
  // An unknown level falls back to INFO.
  shown.level = logLevels.find((one) => one === level) ?? 'INFO'
}

/**
 * Passed on without its object, so `clear` must work without `this`.
 */
export const clearLogs: () => void = VexoraLogs129.clear
