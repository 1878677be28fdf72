import { html, type Markup } from '#kit/markup'
import { versionLine } from '#settings/version-line'

export function draw(): Markup {
  return html`
    <div class="about">
      <img src="/assets/favicon.svg" width="64" height="64" alt="" />
      <strong id="aboutVersion185">${versionLine()}</strong>
      <p>Your personal AI assistant — no account. What is kept is listed in Privacy.</p>
    </div>`
}
