/*
 * Draws the settings screen for one service and handles its buttons. The id set by showTarget is
 * shared by the drawing and the presses, so it has to be set before the screen is opened. Rules
 * and uses are read from the store on each draw, so a change made elsewhere shows at the next one.
 */
import { html, type Markup } from '#kit/markup'
import { pickRow, settingGroup } from '#kit/setting-rows'
import { askAgain, decisionRows, isSite, nameOf } from '#tools/permission-rows'
import { isUpToUser, PERM_LOCKED6, permsLoad6, type Rule, setRule } from '#tools/permission-store'
import { sharingTarget } from '#tools/sharing-targets'

let shown = ''

/** The service that the screen is about when it is opened next. */
export function showTarget(id: string): void {
  shown = id
}

const choices = [
  ['always', 'Always allow'],
  ['', 'Ask me'],
  ['never', 'Never allow'],
] as const

export function draw(): Markup {
  const { rules, used } = permsLoad6()
  const use = used[shown]
  const { blurb } = sharingTarget(shown)
  // A service without a rule falls to the "Ask me" choice, so one row is marked in that case too.
  const rule = rules[shown] ?? ''
  const picks = choices.map(([id, title]) => pickRow({ title, press: 'choose', id, isChosen: id === rule }))
  return html`
    <div>
      <h2 class="dialog-title">${nameOf(shown)}</h2>
      ${blurb && html`<p class="setting-note">${blurb}</p>`}
      <p class="setting-note">${useLine(use)}</p>
    </div>
    ${isUpToUser(shown) ? settingGroup('Permission', picks) : html`<p>${fixedLine()}</p>`}
    ${shown === 'vault' && settingGroup('Per-site rules — these decide sign-ins for each site:', decisionRows(isSite))}`
}

function useLine(use: { count: number; last: number } | undefined): string {
  if (!use?.count) return 'Never used yet.'
  const times = `${use.count} time${use.count === 1 ? '' : 's'}`
  return `Allowed and used ${times}, last on ${new Date(use.last).toLocaleString()}`
}

/**
 * Drawn only for keys that isUpToUser turns down, so whatever gets past the first check is the
 * vault.
 */
function fixedLine(): string {
  if (PERM_LOCKED6.includes(shown)) {
    return 'Permission: Always allowed - this stays on, this cannot be changed for now'
  }
  const sites = Object.keys(permsLoad6().rules).filter(isSite).length
  const rules =
    sites === 0
      ? 'no site rules yet; each site asks once, then remembers'
      : `${sites} site rule${sites === 1 ? '' : 's'} set below`
  return `Permission: decided per site — ${rules}`
}

export const presses = {
  // The id of "Ask me" is falsy and becomes null, which makes setRule delete the rule instead of
  // storing a third kind.
  choose: (rule: string) => setRule(shown, (rule as Rule) || null),
  askAgain,
}
