import { lv102 } from '#browser/live/record'
import { endSession } from '#browser/live/session'
import { lvProfile77 } from '#browser/live/view'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132, promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { lvPost5 } from '#relay/live-view'
import {
  addProfile107,
  normaliseProfile107,
  type ProfileChange,
  removeProfile107,
  renameProfile107,
  SHARED,
} from '#rules/browser-profiles'

const refusals: Partial<Record<Extract<ProfileChange, { ok: false }>['reason'], string>> = {
  'bad-name': 'A name has up to 32 letters, digits, "-" and "_".',
  exists: 'There is a profile of that name already.',
}

/** Asks for its name. Null when there is none in the end. */
export async function makeProfile(): Promise<string | null> {
  const name = await promptSheet176('New profile', {
    label: 'Pages that you open with it have sign-ins of their own.',
    placeholder: 'work',
    maxlength: 32,
    confirmLabel: 'Create',
  })
  if (name === null || !keep(addProfile107(state.browserProfiles107, name))) return null
  save()
  return normaliseProfile107(name)
}

/** It stays signed in. */
export async function renameProfile(from: string): Promise<void> {
  const typed = await promptSheet176(`Rename the profile “${from}”`, {
    initial: from,
    maxlength: 32,
    confirmLabel: 'Rename',
  })
  if (typed === null || normaliseProfile107(typed) === from) return
  const change = renameProfile107(state.browserProfiles107, from, typed)
  const to = normaliseProfile107(typed)
  if (change.ok && !(await askServer('rename', from, { from, to }))) return
  if (!keep(change)) return
  if (lvProfile77() === from) state.browserProfile77 = to
  save()
}

export async function removeProfile(name: string): Promise<void> {
  const detail = 'You are signed out of the websites that were opened with it.'
  if (!(await confirmDlg132(`Remove the profile “${name}”?`, detail, 'Remove'))) return
  if (!(await askServer('clear', name, { profile: name })) || !keep(removeProfile107(state.browserProfiles107, name)))
    return
  if (lvProfile77() === name) state.browserProfile77 = SHARED
  save()
}

export async function forgetSignIns(): Promise<void> {
  const detail = 'You are signed out of all websites in the browser, and its open page closes.'
  if (!(await confirmDlg132('Forget all sign-ins?', detail, 'Forget'))) return
  if (await askServer('clear', '', { profile: '' })) notify20('done', "The browser's sign-ins are forgotten.")
}

function keep(change: ProfileChange): boolean {
  if (change.ok) state.browserProfiles107 = change.list
  else notify20('fail', refusals[change.reason] ?? 'This profile is gone already.')
  return change.ok
}

/** About one profile, or all. Its open page ends with what it was signed in to. False when the server has not confirmed it. */
async function askServer(what: 'clear' | 'rename', profile: string, sent: object): Promise<boolean> {
  if (lv102.sessionId && (!profile || lv102.profile === profile)) endSession(lv102.sessionId)
  try {
    await lvPost5(`/profile/${what}`, sent)
    return true
  } catch {
    const tried = what === 'rename' ? 'The profile could not be renamed' : 'The sign-ins could not be cleared'
    notify20('fail', `${tried} — try again in a moment.`)
    return false
  }
}
