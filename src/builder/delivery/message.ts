import { isAsChecked } from '#builder/check/check-whole'
import { isUsedAsPage, programsOf } from '#builder/check/programs'
import type { Otherwise } from '#builder/delivery/data-otherwise'
import { type HostedOutcome, hasMoved, hostedLines75, isLeftBehind } from '#builder/delivery/hosted-page'
import { named, shown } from '#builder/delivery/names-in-text'
import { isOnlyHere } from '#builder/delivery/only-here'
import { harmOf, hidesWhere, sitesOfProgram } from '#builder/delivery/page-reach'
import { opensFirst } from '#builder/delivery/result-buttons'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { startLines } from '#builder/delivery/start-lines'
import { strangePackages } from '#builder/delivery/strange-packages'
import { type Changes, hasChanged, particulars, shortcomings } from '#builder/delivery/told-of-result'
import type { BuildJob, LaneResult } from '#builder/job/job-record'
import { type BuilderSays, builderSays } from '#builder/says'
import type { Chat } from '#core/records'
import { filesSays } from '#files/says'
import { cut } from '#rules/text'

const longestHarm = 120

/** All that the message of a finished build is written from. */
export interface Facts {
  chat: Chat
  job: BuildJob
  /** What has been done, where it was no run of the build. */
  said: string
  /** What an update was asked for, and has changed. */
  request: string
  changes: Changes | null
  hosted: HostedOutcome | null
  /** What stands there in the place of what the user has told. */
  otherwise?: readonly Otherwise[]
}

/** Its buttons, and where it can be opened. That comes first where only a tab of its own shows all of it. */
function result(page: string, words: BuilderSays, isFirst: boolean): string {
  if (!page) return '[[ZIP]]'
  const link = `[${isOnlyHere(page) ? words('result.ownTab') : words('result.online')}](${page})`
  return isFirst ? `${link} [[ZIP]]` : `[[ZIP]] ${link}`
}

/** The same message when the page has moved, or is no longer there. */
export const ledTo = (chat: Pick<Chat, 'messages'>, content: string, page: string): string =>
  content.replace(/(?:\[[^\]]+\]\([^()\s]*\) )?\[\[ZIP\]\](?: \[[^\]]+\]\([^()\s]*\))?/, () =>
    result(page, builderSays(chat), opensFirst(content)),
  )

/** What the user reads at the end of a build: that it is there, with its buttons, and only what they have to know. */
export function completionText({ chat, job, said, request, changes, hosted, otherwise = [] }: Facts): string {
  const words = builderSays(chat)
  const online = isUsedAsPage(job) && (hosted?.workerUrl ?? hosted?.nodeUrl)
  const unnamed = sitesOfProgram(chat, job)
  const harm = harmOf(chat, job)
  const told = [
    ...otherwise.map(({ here, said, isOfBefore }) =>
      isOfBefore
        ? filesSays(chat)('edit.otherData', { here: shown(here), was: shown(said) }).replace('⚠️ ', '')
        : words('result.instead', { here: shown(here), said: shown(said) }),
    ),
    ...shortcomings(job, request, changes, words),
    ...(isLeftBehind(hosted) ? [words('result.oldOnline')] : []),
    ...(hasMoved(hosted) ? [words('result.moved')] : []),
    ...(harm ? [filesSays(chat)('edit.harm', { line: shown([cut(harm, longestHarm)]) })] : []),
    ...(unnamed.length > 0 ? [words('result.unnamed', { sites: shown(unnamed) })] : []),
    ...(!isUsedAsPage(job) && hidesWhere(chat, job) ? [filesSays(chat)('edit.hidesWhere')] : []),
  ]
  const packages = strangePackages(chat, job).slice(0, mostPackages)
  const tried = triedOf(job)
  const notSeen = unseen(job, tried, words)
  return [
    [said || headline(job, changes, notSeen !== '', words), notSeen].filter(Boolean).join(' '),
    result(online || '', words, tried.needsWeb === true),
    // Whoever has read the commands has often typed them.
    packages.length > 0 && `⚠️ ${words('result.packages', { names: shown(packages) })}`,
    ...startLines(job, words),
    told.map((line) => `- ⚠️ ${line}`).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

const mostPackages = 8

/** Nothing where its files have changed since, for which each of them is read. */
const triedOf = (job: BuildJob): Partial<LaneResult> => (isAsChecked(job) && job.runtimeChecks20) || {}

/** A page is looked at with its button. Of a program, nobody would know before they have installed it. */
function unseen(job: BuildJob, { status, wants, isSilent, needsWeb }: Partial<LaneResult>, words: BuilderSays): string {
  if (isSilent) return words('silent')
  if (needsWeb) return words('needsWeb')
  return status === 'not-run' && !wants && programsOf(job).length > 0 ? words('untried') : ''
}

function headline(job: BuildJob, changes: Changes | null, isUnseen: boolean, words: BuilderSays): string {
  const names = named(job)
  if (job.ready75?.approved) return words('result.asItIs', names)
  if (!changes) return words(isUnseen ? 'written' : 'ready', names)
  if (hasChanged(changes)) return words('updated', names)
  return job.gutKept93?.length ? words('result.stayed', names) : words('unchanged', names)
}

/** How it came about, which is folded. */
export function completionDetails({ chat, job, changes, hosted }: Facts): string {
  const words = builderSays(chat)
  const page = isUsedAsPage(job) && hostedEntry75(job)
  const keep = page ? [words('result.keep', { page: shown(page) })] : []
  const told = unseen(job, triedOf(job), words)
  return [...particulars(job, changes, words).filter((line) => line !== told), ...keep, ...hostedLines75(hosted, words)]
    .map((line) => `- ${line}`)
    .join('\n')
}
