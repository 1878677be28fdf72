import { hash76 } from '#rules/hash'

/** What the user has refused stays so, over new pages, new tasks and restarts, until they press that very control. */
export interface Refusals {
  /** What it is made of is in there, alone or with something else. */
  find(content: string): Refused | undefined
  add(one: Refused): void
  /** After a yes. */
  drop(content: string): void
  /** The user has pressed it himself. */
  lift(labels: readonly string[], site: string): void
  /** With a star for what may follow. */
  addresses(): string[]
}

export interface Refused {
  /** Its method and address, and a short mark for each value: a password may be among them. */
  content: string
  label: string
  /** The origin of the page where it was pressed. */
  site: string
  /** When that was. */
  at: number
}

const most = 200

const marked = (content: string) =>
  content
    .split('\n')
    .map((part, place) => (place < 2 ? part : hash76(part).slice(0, 5)))
    .join('\n')

export function openRefusals(
  all: readonly Refused[] = [],
  keep: (all: readonly Refused[]) => void = () => undefined,
): Refusals {
  const change = (now: readonly Refused[]) => {
    all = now.slice(-most)
    keep(all)
  }
  return {
    find(content) {
      if (all.length === 0) return undefined
      const parts = new Set(marked(content).split('\n'))
      return all.find((one) => one.content.split('\n').every((part) => parts.has(part)))
    },
    add(one) {
      const content = marked(one.content)
      change([...all.filter((other) => other.content !== content), { ...one, content }])
    },
    drop: (content) => change(all.filter((one) => one.content !== marked(content))),
    lift: (labels, site) =>
      // What the assistant has sent by a key has a button, too.
      change(all.filter((one) => one.site !== site || !['Enter', ...labels].includes(one.label))),
    addresses: () => [...new Set(all.map(({ content }) => `${content.split('\n')[1]!.replace(/[*?\\]/g, '\\$&')}*`))],
  }
}
