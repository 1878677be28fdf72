import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { Credential } from './service'
import { Refused } from './service'

/** What the services behind a sign-in take. */
export const asSignedIn = ({ key }: Credential) => ({ Authorization: `Bearer ${key}` })

/**
 * Ids are shown to nobody, so people name things by what they are called. That holds for the one thing that has exactly
 * this name, and otherwise for none.
 */
export async function idNamed(
  wanted: unknown,
  isId: RegExp,
  list: () => Promise<{ items?: unknown }>,
): Promise<string> {
  const name = textOf(wanted).trim()
  if (isId.test(name)) return name
  const isMeant = ({ id, title, summary }: Record<string, unknown>) =>
    id === name || textOf(title ?? summary).toLowerCase() === name.toLowerCase()
  const called = listOf((await list()).items)
    .map(recordOf)
    .filter(isMeant)
  // Whoever shares something with the user names it as they like.
  const own = called.filter(({ ownedByMe }) => ownedByMe !== false)
  const found = own.length > 0 ? own : called
  if (found.length === 1) return textOf(found[0]!.id)
  throw new Refused('not_found', { detail: found.length > 1 ? `${found.length} are called ${name}` : `no ${name}` })
}
