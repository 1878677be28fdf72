/*
 * Draws the profile with the display name and its first letter, and stores a new name through
 * `changes`. The key there is the same as the `name` attribute of the input.
 */
import { state } from '#core/state'
import { save } from '#core/storage'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { cut } from '#rules/text'
import { displayName } from '#settings/display-name'

export function draw(): Markup {
  const name = displayName()
  // `Array.from` splits by code points, so a name that starts with an emoji isn't cut in half. The
  // name must not be empty, or `[0]` has nothing to put in upper case.
  return html`
    <div class="profile-head">
      <span class="profile-mark" aria-hidden="true">${Array.from(name)[0]!.toUpperCase()}</span>
      <strong id="profileName176" dir="auto">${name}</strong>
    </div>
    <label class="field">
      Display name
      <input id="displayNameInput176" class="input" name="name" maxlength="40" value="${name}" autocomplete="off" dir="auto" />
      <small>This is the name shown in your profile at the top of Settings.</small>
    </label>`
}

export const changes = {
  name(text: string) {
    const name = cut(text.trim(), 40)
    // An empty name is dropped, and so is the one already shown, so neither causes a save or a
    // notice.
    if (!name || name === displayName()) return
    state.displayName176 = name
    if (save()) notify20('Display name saved.')
  },
}
