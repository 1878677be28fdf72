import { state } from '#core/state'
import { save } from '#core/storage'
import { promptSheet176 } from '#kit/dialogs'

/** Whoever comes after a sign-out may be somebody else. No answer is one too. */
export async function askWhoIsThere(): Promise<void> {
  if (!state.signedOut76) return
  const asked = { ariaLabel: 'Your name', placeholder: 'Your name', maxlength: 40, confirmLabel: 'Continue' }
  const name = (await promptSheet176('Who is using Vexora?', asked))?.trim()
  if (name) state.displayName176 = name
  state.signedOut76 = false
  save()
}
