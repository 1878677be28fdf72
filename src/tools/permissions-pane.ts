/*
 * Lists the services that data may go to, each with its rule and its uses, and leads from a row to
 * the screen of that service. The id is handed over before that screen opens, since it reads the
 * id while drawing.
 */
import { late } from '#core/late'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { type Deed, isAble } from '#models/abilities'
import { state as fleet, relayBases76 } from '#relay/nodes'
import { showTarget } from '#tools/permission-detail'
import { isSite, nameOf } from '#tools/permission-rows'
import { PERM_LOCKED6, permsLoad6 } from '#tools/permission-store'
import { CONNECTORS6 } from '#tools/sharing-targets'

/** Everything that data may go to or has gone to. */
export function draw(): Markup {
  const { rules, used } = permsLoad6()
  const hasHistory = (id: string) => Object.hasOwn(rules, id) || Object.hasOwn(used, id)
  const known = CONNECTORS6.map(({ id }) => id)
  // Keys with a rule or a use that are no known connector. Merging both records first lists a key
  // once even if it is in both.
  const others = Object.keys({ ...rules, ...used }).filter((id) => !known.includes(id) && !isSite(id))
  const rows = [...known.filter((id) => hasHistory(id) || isThere(id)), ...others].map((id) => {
    // A locked service reads as allowed whatever is stored: `websearch` with a 'never' still shows
    // "Always allowed".
    const rule = PERM_LOCKED6.includes(id) ? 'always' : rules[id]
    const state = rule === 'always' ? 'Always allowed' : rule === 'never' ? 'Never allow' : 'Ask me'
    const count = used[id]?.count ?? 0
    const about = `${state} · ${count > 0 ? `used ${count}x` : 'never used yet'}`
    return actionRow({ title: nameOf(id), about, press: 'openTarget', id, forward: true })
  })
  return settingGroup('', rows) ?? html`<p class="setting-note">Nothing has been shared yet.</p>`
}

const deeds: Record<string, Deed> = { websearch: 'search', firecrawl: 'search', tavily: 'search', e2b: 'commands' }

/** "Always allowed" about a service that nobody has connected would only frighten. */
function isThere(id: string): boolean {
  const deed = deeds[id]
  if (deed) return isAble(deed)
  // One relay that reports the provider is enough; a relay without health data counts as a no.
  return relayBases76().some((base) => fleet.health[base]?.providers?.[id] === true)
}

export const presses = {
  openTarget(id: string) {
    showTarget(id)
    late.openSettingsScreen76?.('settings-shared-with')
  },
}
