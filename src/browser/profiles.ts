/*
 * Adds, renames and removes browser profiles and clears their sign-ins. Changes to the list take
 * the same path: ask the user, let keep() store the new list or show why not, save, and for a
 * rename or removal tell the server. The local change stands even when the server fails; only the
 * closing notice then says what stayed behind. Clearing the sign-ins leaves the list alone and
 * goes through askServer().
 */
import { lvProfile77 } from '#browser/live/open-page'
import { lv102 } from '#browser/live/record'
import { endSession } from '#browser/live/session'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132, promptSheet176 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { lvPost5 } from '#relay/live-view'
import {
  addProfile107,
  normaliseProfile107,
  ownProfile,
  type ProfileChange,
  removeProfile107,
  renameProfile107,
  SHARED,
} from '#rules/pages/browser-profiles'
import { inQuotes, quoted } from '#rules/text'

const refusals: Record<Extract<ProfileChange, { ok: false }>['reason'], string> = {
  'bad-name': 'A profile name is 1–32 letters, digits, - or _.',
  exists: 'That profile already exists.',
  'not-found': 'That profile is not in the list.',
  'shared-fixed': 'The Shared profile cannot be changed.',
}

/** Asks for its name. Null when there is none in the end. */
export async function makeProfile(): Promise<string | null> {
  const name = await promptSheet176('Add profile', {
    label: 'New name',
    placeholder: 'work',
    maxlength: 32,
    confirmLabel: 'Add profile',
  })
  // The order matters: keep() shows a notice on refusal, so a cancelled sheet has to be sorted out
  // before it runs.
  if (name === null || !keep(addProfile107(state.browserProfiles107, name))) return null
  save()
  return normaliseProfile107(name)
}

/** It stays signed in. */
export async function renameProfile(from: string): Promise<void> {
  const typed = await promptSheet176(`Rename the profile “${from}”`, {
    label: 'New name',
    initial: from,
    maxlength: 32,
    confirmLabel: 'Rename',
  })
  // Compared in normalised form, so confirming the same name again ends quietly and is not refused
  // as already used.
  if (typed === null || normaliseProfile107(typed) === from) return
  const to = normaliseProfile107(typed)
  if (!keep(renameProfile107(state.browserProfiles107, from, typed), 'That profile name is already used.')) return
  state.browserProfile77 = to
  save()
  const stayed = (await askServer('rename', from, { from, to })) ? '' : leftBehind
  notify20('done', `Profile renamed to "${quoted(to)}".${stayed}`)
}

const leftBehind = ' Its sign-ins stayed under the old name.'

export async function removeProfile(name: string): Promise<void> {
  const detail = 'You are signed out of the websites that were opened with it.'
  if (!(await confirmDlg132(`Remove the profile ${inQuotes(name)}?`, detail, 'Remove'))) return
  if (!keep(removeProfile107(state.browserProfiles107, name))) return
  // Remembered here because the notice below needs it after the choice has moved to SHARED.
  const wasUsed = lvProfile77() === name
  if (wasUsed) state.browserProfile77 = SHARED
  save()
  const stayed = (await askServer('clear', name, { profile: name })) ? '' : leftBehind
  notify20('done', `Profile removed${wasUsed ? ` — using "${quoted(SHARED)}" now` : ''}.${stayed}`)
}

export async function forgetSignIns(): Promise<void> {
  const detail = 'This ends the browser’s session and signs you out of sites open in it.'
  if (!(await confirmDlg132('Clear the browser’s cookies?', detail, 'Clear'))) return
  if (await askServer('clear', '', { profile: '' })) notify20('done', 'The browser’s cookies are cleared.')
  else notify20('fail', 'The sign-ins kept for your profiles could not be cleared — try again in a moment.')
}

/**
 * Callers stop on false and save on true, since this changes only the state in memory. The second
 * argument replaces the sentence for 'exists' alone.
 */
function keep(change: ProfileChange, isTaken = refusals.exists): boolean {
  if (change.ok) state.browserProfiles107 = change.list
  else notify20('fail', change.reason === 'exists' ? isTaken : refusals[change.reason])
  return change.ok
}

/** About one profile, or all. Its open page ends with what it was signed in to. False when the server has not confirmed it. */
async function askServer(what: 'clear' | 'rename', profile: string, sent: object): Promise<boolean> {
  // An empty name matches whatever session is open; 'work' ends it only if ownProfile() gives
  // 'work' for the record. The session is ended before the server is asked, whatever it answers.
  if (lv102.sessionId && (!profile || ownProfile(lv102.profile) === profile)) endSession(lv102.sessionId)
  return lvPost5(`/profile/${what}`, sent).then(
    () => true,
    () => false,
  )
}
