/*
 * Carries out what was said about something in the Library and gives back the sentence to answer
 * with. `tend` turns a name or a build job into ids, looks these up on the shelf, and then lists,
 * asks which one is meant, opens the Library, or hands a single record to `does`. `does` picks the
 * deed by its way and words the answer from what the deed returned. Pins are read and written in
 * `state.library105`.
 */
import type { BuildJob } from '#builder/job-record'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { offerUndo } from '#kit/undo'
import { bringBack, handAgain, left, pageOf, putOnline, stillOldName } from '#library/apps'
import { meant } from '#library/names'
import { openLibrary116 } from '#library/screen'
import { dayWord } from '#memory/record-list'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { literal } from '#rules/language/literal'
import { begunLarge } from '#rules/text'
import { said } from '#wishes/said'

/** Does what was said with something from the Library. The answer is what is said of it; true where that has been said. */
export async function tend(way: string, about: string | BuildJob, name: string, chat: Chat): Promise<string | true> {
  if (!about) return listing()
  const what = typeof about === 'string' ? about : (about.projectName ?? '')
  // A name may fit several ids, while a job has just its own. Ids without a record on the shelf
  // are taken for an unfinished build; no ids at all mean that no build goes by that name. The two
  // cases part below.
  const ids = typeof about === 'string' ? meant(what) : [about.jobId20!]
  const found = state.jobShelf20.filter(({ id }) => id !== null && ids.includes(id))
  const [record, ...others] = found
  if (others.length > 0) {
    const names = found.map((one) => literal(one.name)).join(', ')
    return `More than one build matches "${literal(what)}": ${names} — which one did you mean?`
  }
  if (!record && ids.length > 0) return notFinished(ids[0]!)
  // Both "put online" and "take offline" end in "line". A search would be no answer to them, so
  // they stop here, while the other ways go on to one.
  if (!record && way.endsWith('line'))
    return `No app here is called "${literal(what)}". Say "show my apps" to see them.`
  if (!record) return search(what)
  return does(way, record, name, chat)
}

async function does(way: string, record: ShelfRecord, name: string, chat: Chat): Promise<string | true> {
  // Worded before the deed, so after a rename it still has the old name, while `record.name` is
  // read anew.
  const bold = `"${literal(record.name || 'the build')}"`
  const { renameBuild, unpublish, deleteBuild, wayBackTo } = await import('#builder/shelf')
  switch (way) {
    case 'share': {
      const [first, second] = [pageOf(record), record.workerUrl && record.nodeUrl]
      if (!first) {
        return `${bold} is not online. Say "put ${literal(record.name)} online" and it gets a link that others can open.`
      }
      return `Here is the link for ${bold}:\n${first}${second ? `\nSecond copy: ${second}` : ''}`
    }
    case 'put online':
      return putOnline(record)
    case 'download':
      // An empty answer becomes true, which tells the caller that nothing is left to say.
      return (await handAgain(record, chat)) || true
    case 'rename': {
      if (!name.trim()) return `Give the new name after "to" — say "rename ${literal(record.name)} to <new name>".`
      const isRenamed = await renameBuild(record, name)
      return `Renamed ${bold} to "${literal(record.name)}".${isRenamed ? '' : stillOldName}`
    }
    case 'pin':
    case 'unpin': {
      const id = `build:${record.id}`
      // Taken out first, so that pinning twice leaves one entry, moved to the front.
      const others = (state.library105.pinned ?? []).filter((one) => one !== id)
      state.library105.pinned = way === 'pin' ? [id, ...others] : others
      save()
      return way === 'pin' ? `Pinned ${bold} — it stays at the top of your Library.` : `Unpinned ${bold}.`
    }
    case 'take offline': {
      const waiting = await unpublish(record)
      const outcome =
        waiting.length > 0 ? left(waiting) : 'the online links are gone, the build and its files are still saved here.'
      return `Unpublished ${bold} — ${outcome}`
    }
    case 'delete': {
      // The page and the way back are taken while the build is still there. The answer further
      // down depends on whether it had a page.
      const wasOnline = pageOf(record)
      const goBack = wayBackTo(record)
      const waiting = await deleteBuild(record.id!)
      offerUndo(`“${record.name}” deleted`, goBack, { back: `${bold} is back in your Library.` })
      const outcome =
        waiting.length > 0
          ? left(waiting)
          : wasOnline
            ? 'its page on the web is gone too.'
            : 'it is no longer in your Library.'
      return `Deleted ${bold} — ${outcome}`
    }
    default:
      return (await bringBack(record, chat)) || true
  }
}

/** It has no place on the shelf yet. */
async function notFinished(id: string): Promise<string> {
  await openLibrary116(id)
  return 'That one is not finished yet. Here it is in your Library.'
}

/** A picture, a file or a note: the Library finds it by what it says. */
async function search(what: string): Promise<string> {
  // Words that carry one of the `lead` marks say nothing about the content and are dropped. If no
  // word is left, the Library opens without a search and the second answer is given.
  const words = said(what).pieces.filter(({ marks }) => !lead.some((mark) => marks.has(mark)))
  const wanted = words.map(({ text }) => text).join(' ')
  await openLibrary116('', wanted)
  return wanted ? `This is what your Library has for “${literal(wanted)}”.` : 'Here is your Library.'
}

/** "The photo of the lake" may be called by anything but the lake. */
const lead = ['little', 'own', 'some', 'end', 'please', 'stored', 'onto', 'off'] as const

function listing(): string {
  const pinned = new Set(state.library105.pinned)
  const isPinned = ({ id }: ShelfRecord) => pinned.has(`build:${id}`)
  // Pinned ones come first, then the newest. A pinned record at 5 against an unpinned one at 9
  // gives 0 - 1 = -1 and goes ahead; two of the same sort give 0, and the time decides. The shelf
  // itself keeps its order, as `toSorted` copies.
  const records = state.jobShelf20.toSorted(
    (one, other) => Number(isPinned(other)) - Number(isPinned(one)) || other.at - one.at,
  )
  if (records.length === 0) return 'You have no finished builds saved — finished builds land here automatically.'
  const lines = records.slice(0, mostListed).map((record) => {
    const page = pageOf(record)
    const about = [isPinned(record) && 'pinned', page && `[online](${page})`, dayWord(record.at)]
    return `- **${literal(begunLarge(record.name) || 'Untitled')}** · ${about.filter(Boolean).join(' · ')}`
  })
  // With 23 records, 20 are listed and the last line says "…and 3 more".
  const more = records.length > mostListed ? [`- …and ${records.length - mostListed} more in your Library`] : []
  return `Your apps:\n${[...lines, ...more].join('\n')}\n\n${hint(records[0]!.name)}`
}

const mostListed = 20
const hint = (name: string) =>
  `Say “open ${literal(name || 'it')}” to go on with one here. You can also share, rename, pin, download or delete them.`
