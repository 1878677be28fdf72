import { type IconName, icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { screensUnder } from '#kit/settings-table'

/** What every screen of Settings is drawn with, so that all of them look and work alike. */

interface RowText {
  title: string
  about?: string | undefined
  icon?: IconName | undefined
}

/** Rows that belong together, with a word on what they do below them. Nothing without rows. */
export function settingGroup(title: string, rows: readonly Markup[], note?: string): Markup | null {
  if (rows.length === 0) return null
  return html`<section class="setting-group">
    ${title && html`<h2>${title}</h2>`}
    <div class="rows">${rows}</div>
    ${note && html`<p class="setting-note">${note}</p>`}
  </section>`
}

/** Shows something and does nothing. */
export function textRow(row: RowText & { value?: string }): Markup {
  return html`<div class="row">${rowText(row)}${endOf(row.value)}</div>`
}

/** A press runs `presses[press]` of its screen, with `id`. "forward" leads on: it shows an arrow at its end. */
export function actionRow(
  row: RowText & { press: string; id?: string; value?: string; isDanger?: boolean; forward?: boolean },
): Markup {
  return html`<button type="button" class="row${row.isDanger && ' danger'}" data-press="${row.press}" data-id="${row.id}">
    ${rowText(row)}${endOf(row.value)}${row.forward && icon('forward')}
  </button>`
}

/** The ways to what stands under a screen. They need its `presses.goTo`. */
export function screenRows(under: string): Markup[] {
  return screensUnder(under).map((screen) =>
    actionRow({ ...screen, press: 'goTo', value: screen.value?.() ?? '', forward: true }),
  )
}

/** One of several, of which one is in use. A press runs `presses[press]` of its screen, with `id`. */
export function pickRow(row: RowText & { press: string; id: string; isChosen: boolean }): Markup {
  const { title, isChosen } = row
  return html`<button type="button" class="row" data-press="${row.press}" data-id="${row.id}" aria-pressed="${String(isChosen)}">
    ${rowText({ ...row, title: isChosen ? `✓ ${title}` : title })}<span class="row-end">${isChosen ? 'in use' : '›'}</span>
  </button>`
}

/** With a button of its own beside what the row does. `about` says to those who listen which one it belongs to. */
export function rowWithButton(
  row: Markup,
  button: { label: string; about: string; press: string; id: string; sign?: IconName | false },
): Markup {
  const { label, about, press, id, sign } = button
  return html`<div class="row-beside" data-key="${id}">${row}<button type="button" class="button quiet" data-press="${press}" data-id="${id}" aria-label="${label} ${about}">${sign && icon(sign)}${label}</button></div>`
}

/** A change runs `changes[name]` of its screen, with "on" or nothing. */
export function switchRow(row: RowText & { name: string; on: boolean }): Markup {
  return html`<label class="row">
    ${rowText(row)}<input type="checkbox" role="switch" class="switch" name="${row.name}" ${row.on && html`checked`} />
  </label>`
}

export type Options = readonly (readonly [value: string, name: string])[]

/** A change runs `changes[name]` of its screen, with the value. */
export function choiceRow(row: RowText & { name: string; chosen: string; options: Options }): Markup {
  return html`<label class="row">${rowText(row)}${choiceField(row.name, row.options, row.chosen)}</label>`
}

export function choiceField(name: string, options: Options, chosen: string): Markup {
  const choices = options.map(
    ([value, text]) => html`<option value="${value}" ${value === chosen && html`selected`}>${text}</option>`,
  )
  return html`<select class="row-choice" name="${name}">${choices}</select>`
}

/** How every row begins. */
export function rowText({ title, about, icon: name }: RowText): Markup {
  return html`${name && icon(name)}<span class="row-text">${title}${about && html` <small>${about}</small>`}</span>`
}

function endOf(value: string | undefined): Markup | null {
  return value ? html`<span class="row-end">${value}</span>` : null
}
