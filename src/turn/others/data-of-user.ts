import { isAboutUser, isToldOfSelf } from '#memory/facts/about-whom'
import { ownRecords } from '#memory/records-for-question'
import { namesOfData } from '#tools/guard/vital-data'
import { type Exchanged, exchangedBy, type Find, homes, vital } from '#turn/others/data-in-texts'
import { says } from '#wishes/said'

/** How a kind of datum is found, and how people name it. */
type Kind = readonly [find: Find, names: RegExp]
export const kindsOfData: readonly Kind[] = [
  ...(['account', 'phone', 'mail'] as const).map((kind): Kind => [vital(kind), namesOfData[kind]]),
  [homes, namesOfData.street],
]

/** "My address", "my account": in `text` stands another one than the user has once told. `known`: what may stand there as well. */
export const otherThanKept = (own: string, text: string, known: string): Exchanged[] =>
  kindsOfData.flatMap(([find, names]) =>
    says(own, 'own') && names.test(own) && find(own).size === 0
      ? exchangedBy(find, recordsOfUser().join('\n'), text, known)
      : [],
  )

/** "The user lives at …", "My account: …", and not where Anna lives. */
const recordsOfUser = (): string[] =>
  ownRecords().filter((text) => isAboutUser(text) || isToldOfSelf(text) || says(text, 'own'))

/** The line in which they keep it, where it is one alone. */
export function lineKept({ said }: Exchanged): string {
  const [datum, ...others] = [...said.values()]
  const lines = recordsOfUser().flatMap((text) => text.split('\n'))
  return others.length === 0 ? (lines.find((line) => line.includes(datum!)) ?? '') : ''
}
