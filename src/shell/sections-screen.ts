/*
 * Draws one row for each section in the user's order, and holds the handlers for its switches and
 * arrows. A handler replaces the arrangement in the state and then saves it; the next drawing
 * reads it from there again.
 */
import { state } from '#core/state'
import { save } from '#core/storage'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { settingGroup, switchRow, textRow } from '#kit/setting-rows'
import { hideTab105, moveTab105, type Section, sectionNames, showTab105 } from '#rules/sections'

/** What the rail and the phone's bar lead to, and in which order. */
export function draw(): Markup {
  const { order, hidden } = state.nav105
  const note = 'What is switched off leaves the bar. Nothing in it is lost, and the search still leads there.'
  // Hidden sections keep their row and their place, so they can be switched on again where they
  // were.
  return settingGroup(
    'On the bar',
    order.map((key, place) => row(key, place === order.length - 1, !hidden.includes(key))),
    note,
  )!
}

const signs: Record<Section, IconName> = {
  ...{ chat: 'chat', feed: 'feed', ideas: 'ideas', goals: 'goals', library: 'library', status: 'status' },
}

function row(key: Section, isLast: boolean, on: boolean): Markup {
  const title = sectionNames[key]
  if (key === 'chat') return textRow({ title, icon: signs[key], value: 'Always first' })
  // The chat holds place 0 and has no arrows, so the section at place 1 is the first that can't go
  // up.
  const isFirst = state.nav105.order[1] === key
  const move = (press: string, way: string, sign: IconName, cannot: boolean) =>
    html`<button type="button" class="icon-button" data-press="${press}" data-id="${key}" title="Move ${way}" aria-label="Move ${title} ${way}" ${cannot && html`disabled`}>${icon(sign)}</button>`
  return html`<div class="row-beside" data-key="${key}">
    ${switchRow({ title, icon: signs[key], name: key, on })}
    ${move('up', 'up', 'up', isFirst)}${move('down', 'down', 'down', isLast)}
  </div>`
}

function move(key: string, by: -1 | 1): void {
  state.nav105 = moveTab105(state.nav105, key as Section, by)
  save()
}

/**
 * The names match the data-press of the arrows, and the key is what their data-id holds.
 */
export const presses = {
  up: (key: string) => move(key, -1),
  down: (key: string) => move(key, 1),
}

export const changes = Object.fromEntries(
  (Object.keys(sectionNames) as Section[]).map((key) => [
    key,
    (value: string) => {
      // An empty value means off and hides the section.
      state.nav105 = (value ? showTab105 : hideTab105)(state.nav105, key)
      save()
    },
  ]),
)
