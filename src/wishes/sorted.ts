import type { Chat } from '#core/records'
import { recordOf } from '#rules/record'
import { oneLine } from '#rules/text'
import { settled, type Written } from '#wishes/blocks'
import { words } from '#wishes/kinds'
import { speaksFor, wishesThere } from '#wishes/read'
import type { Wish } from '#wishes/wish'

/** A quick model orders by the same table as one at home, before anything is answered: `{"wish": "list", "way": "add", …}`. */

/** For these the sorter tells what was stated of the project, each with its proof. */
const toldByIntent = ['app', 'describe']

const orderable = (): Wish[] =>
  wishesThere().filter(({ name, order, act }) => (order ?? act) && !toldByIntent.includes(name))

const columnsOf = ({ told, more }: Wish) => ({ ...told, ...more })

/** Each wish with its columns. */
export function wishesTold(): { name: string; line: string }[] {
  return orderable().map((wish) => {
    const columns = Object.entries(columnsOf(wish)).map(([column, holds]) => `${column}: ${holds}`)
    return { name: wish.name, line: `${wish.name} {${columns.join('; ')}}` }
  })
}

/** What is there by name, and what else a model has to know of the wishes that a message may speak of. */
export async function toldBeside(message: string, chat: Chat): Promise<string[]> {
  const isMeant = (wish: Wish) => (wish.signs ? speaksFor(wish, message, chat) : wish.isNear?.(chat, message))
  const meant = orderable().filter((wish) => wish.isCommon || isMeant(wish))
  const told = await Promise.all(
    meant.map(async ({ name, names, hint }) => {
      const there = names?.().map(oneLine) ?? []
      return [there.length > 0 && `${name}, there are: ${there.join(', ')}`, await hint?.(message, chat)]
    }),
  )
  return told.flat().filter((line) => typeof line === 'string' && line !== '') as string[]
}

/** The orders in a proposal. What the app can't do is none. */
export function ordersOf(proposal: unknown): Written[] {
  const { orders = proposal } = recordOf(proposal)
  const wishes = orderable()
  return [orders].flat().flatMap((order) => {
    const given = recordOf(order)
    const wish = wishes.find(({ name }) => name === given.wish)
    if (!wish) return []
    const columns = Object.keys(columnsOf(wish)).map((name) => [name, textIn(given[name])] as const)
    return settled({ wish, found: Object.fromEntries(columns.filter(([name, text]) => text || name in wish.told)) })
  })
}

/** "Milk" and "bread" may come as a list, and what a service takes as a record. */
function textIn(given: unknown): string {
  if (Array.isArray(given)) return given.map(textIn).filter(Boolean).join(', ')
  if (typeof given === 'object' && given !== null) return JSON.stringify(given)
  return words()(typeof given === 'string' ? given : String(given ?? '')) ?? ''
}
