import { late } from '#core/late'
import { state } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { screenRows, settingGroup } from '#kit/setting-rows'
import { applyTextSize76, applyTheme76, themeNames } from '#settings/appearance'
import { storedTheme76, type Theme, textSizePx76 } from '#settings/theme'

const usualSize = 45

export function draw(): Markup {
  const size = state.textSize76
  const pills = (Object.keys(themeNames) as Theme[]).map((theme) => {
    const isChosen = theme === storedTheme76()
    return html`<button type="button" class="theme-pill76${isChosen && ' selected'}" data-theme="${theme}" data-press="choose" data-id="${theme}" aria-pressed="${String(isChosen)}">
      <span class="theme-samples">${theme === 'system' ? [sample('light'), sample('dark')] : sample(theme)}</span>${themeNames[theme]}
    </button>`
  })
  return html`
    <section class="setting-group">
      <h2>Theme</h2>
      <div class="theme-pills" role="group" aria-label="Theme">${pills}</div>
      <p class="setting-note">For You is light, with a touch of lavender.</p>
    </section>
    <section class="setting-group">
      <h2>Text size in chats</h2>
      <div class="text-size">
        <span aria-hidden="true">A</span>
        <input type="range" id="textSizeSlider76" class="slider" name="size" min="0" max="100" value="${size}" style="--p: ${size}%" aria-label="Text size" />
        <span aria-hidden="true">A</span>
        <output id="textSizeVal189">${Math.round(textSizePx76(size))}px</output>
      </div>
      <p class="text-size-sample">Book the ferry for Saturday, and take a jacket.</p>
      ${size !== usualSize && html`<button type="button" id="textSizeReset189" class="button" data-press="reset">Back to the usual size</button>`}
    </section>
    ${settingGroup('', screenRows('appear'))}`
}

/** A chat in small, in the colours of that look. */
function sample(theme: Theme): Markup {
  return html`<span class="theme-sample" data-theme="${theme}"><i></i><i></i><i></i></span>`
}

export const presses = {
  goTo: (id: string): unknown => late.openSettingsScreen76?.(id),
  choose: (theme: string) => applyTheme76(theme as Theme),
  reset: () => applyTextSize76(usualSize),
}

export const inputs = { size: applyTextSize76 }
