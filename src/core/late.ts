/** What rooms offer to those below them, by name. Each adds its share in its `offers.ts`. */
// biome-ignore lint/suspicious/noEmptyInterface: as above
export interface Offers {}

/** What others would call in rooms that are still to be built. Until then `late.name?.()` does nothing. */
// biome-ignore lint/suspicious/noEmptyInterface: as above
export interface Wishes {}

export type Late = Offers & Wishes

export const late = {} as Offers & Partial<Wishes>

export function offer(members: Partial<Offers>): void {
  Object.assign(late, members)
}

type Functions<File, Name extends keyof File> = {
  [Each in Name]: File[Each] extends (...given: infer Given) => infer Answer
    ? (...given: Given) => Promise<Awaited<Answer>>
    : never
}

/**
 * Functions of a file that is loaded when one of them is first called, so that nobody waits for it before. Each then
 * answers with a promise:
 *
 *     const { openStudio } = onFirstCall(() => import('#studio/screen'), 'openStudio')
 */
export function onFirstCall<File extends object, Name extends keyof File & string>(
  load: () => Promise<File>,
  ...names: Name[]
): Functions<File, Name> {
  const call = (name: Name) => {
    return async (...given: unknown[]) => {
      const file = await load().catch((cause) => {
        throw new NotLoaded(name, { cause })
      })
      return (file[name] as (...given: unknown[]) => unknown)(...given)
    }
  }
  return Object.fromEntries(names.map((name) => [name, call(name)])) as Functions<File, Name>
}

/** A part of the app didn't come. Whoever pressed something is told so, unless the caller handles it. */
export class NotLoaded extends Error {
  override name = 'NotLoaded'
}
