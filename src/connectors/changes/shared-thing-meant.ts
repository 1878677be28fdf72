import { askOnce74 } from '#chats/ask-once'
import type { Changes, Write } from '#connectors/changes/row'
import { failureIn } from '#connectors/changes/says'
import { isCalled, type Thing } from '#connectors/changes/thing-meant'
import { mayReadUnasked } from '#connectors/general-reads'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** A folder, a sheet or a file where others can share theirs with the user, under any name. */
export interface Shared extends Thing {
  /** Whose it is, where it isn't the user's own. */
  owner: string
  /** The user has worked on it, so they know it. */
  isKnown?: boolean
}

const mostOffered = 5

/**
 * Of those that a name may mean: "my Taxes folder" is the user's "Taxes 2026", and a stranger's "Taxes" only if they say so. A text
 * ends the matter, and so does null, when they have gone on instead.
 */
export async function ownMeant<One extends Shared>(
  { chat, words }: Write,
  name: string,
  all: readonly One[],
): Promise<readonly One[] | string | null> {
  const own = all.filter(({ owner, isKnown }) => !owner || isKnown)
  const exact = all.filter((one) => isCalled(one, name))
  const exactOwn = exact.filter((one) => own.includes(one))
  if (exactOwn.length > 0) return exactOwn
  if (exact.length === 0) return own.length > 0 ? own : all
  const found = [...own, ...exact]
  if (found.length === 1) return found
  const answer = await askOnce74(chat, {
    kind: 'which-shared',
    text: words('event.which', { name }),
    outsideText: true,
    buttons: [
      ...found
        .slice(0, mostOffered)
        .map(({ name, owner }, place) => ({ id: String(place), label: [name, owner].filter(Boolean).join(' · ') })),
      { id: 'none', label: words('event.neither') },
    ],
  })
  const chosen = found[Number(answer)]
  return answer === null ? null : chosen ? [chosen] : words('write.notDone')
}

function inDrive(file: unknown): Shared {
  const { id, name, ownedByMe, modifiedByMe, owners } = recordOf(file)
  const { emailAddress, displayName } = recordOf(listOf(owners)[0])
  const owner = ownedByMe === false ? textOf(emailAddress || displayName) || '?' : ''
  return { id: textOf(id), name: textOf(name), owner, isKnown: modifiedByMe === true }
}

/** The one folder or document that a name means in Drive. A text says why it is none. */
export async function meantInDrive(write: Write, name: string, kind: string): Promise<Shared | string | null> {
  const quoted = name.replace(/[\\']/g, '\\$&')
  const search = async (how: '=' | 'contains') => {
    const q = `name ${how} '${quoted}' and mimeType = 'application/vnd.google-apps.${kind}' and trashed = false`
    const { ok, result, error, detail } = await write.read('searchFiles', { q }, 'gdrive')
    if (ok) return listOf(recordOf(result).files).map(inDrive)
    return error === 'not_connected'
      ? `Which ${kind} is that? Paste its link, and I will go ahead.`
      : failureIn(write.words, error, detail)
  }
  const exact = await search('=')
  if (typeof exact === 'string') return exact
  // "My shopping list" may be called "Shopping list 2026".
  const alike = exact.some(({ owner, isKnown }) => !owner || isKnown) ? [] : await search('contains')
  if (typeof alike === 'string') return alike
  const others = alike.filter(({ id }) => !exact.some((one) => one.id === id))
  const found = await ownMeant(write, name, [...exact, ...others])
  if (!found || typeof found === 'string') return found
  if (found.length === 0) return `I could not find a ${kind} called "${name}" in Drive.`
  if (found.length === 1) return found[0]!
  return kind === 'folder'
    ? `There is more than one folder called "${name}" — tell me which one you mean.`
    : `There is more than one ${kind} called "${name}" — paste the link of the one you mean.`
}

/** Of what a model knows by its id. Whoever has pasted a link knows where it leads. */
export async function ownerInDrive({ read, said }: Write, id: string): Promise<string> {
  if (said.includes(id) || !mayReadUnasked('gdrive')) return ''
  return inDrive((await read('getFile', { id }, 'gdrive')).result).owner
}

/** Whoever it belongs to reads what goes there. */
export const tellsOwner: NonNullable<Changes['aside']> = ({ values, words }) =>
  values.belongsTo ? words('write.belongs', { who: textOf(values.belongsTo) }) : ''
