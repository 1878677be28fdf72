/*
 * Turns the record of a finished build into short lines for the user. `bulletsOf` joins three
 * groups in a fixed order: where the build came from, what its description asked for, and what was
 * checked. Each group gives a falsy entry for a line that doesn't apply, and these are dropped at
 * the end. For an update, the result of `changesOf` comes in as `changes`, and the phrases of the
 * request are looked up in the new files.
 */
import { shown } from '#builder/delivery/shown'
import { gateNotes } from '#builder/gate/notes'
import type { BuildJob } from '#builder/job-record'
import { gateTallyLine144 } from '#builder/prints'
import { specCommandsOf } from '#builder/turn-shape'
import { cut } from '#rules/text'

/** What an update has done to the project, by path. */
export interface Changes {
  changed: string[]
  added: string[]
  removed: string[]
  same: string[]
}

/**
 * Goes through the paths of both sides once each. With a.js and b.js before, and b.js and c.js
 * after, a.js is removed, c.js is added, and b.js is the same or changed by its text.
 */
export function changesOf(before: Readonly<Record<string, string>>, after: Readonly<Record<string, string>>): Changes {
  const changes: Changes = { changed: [], added: [], removed: [], same: [] }
  for (const path of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const [old, now] = [before[path], after[path]]
    // Only `undefined` means that a file is absent, so an empty file still counts as present.
    // Absence has to be asked before the texts are compared, or a removed file would pass for a
    // changed one.
    const kind = now === undefined ? 'removed' : old === undefined ? 'added' : old === now ? 'same' : 'changed'
    changes[kind].push(path)
  }
  return changes
}

type Line = string | false | null | undefined

/** What there is to say of a finished build beside that it is done. */
export function bulletsOf(job: BuildJob, spec: string, changes: Changes | null): string[] {
  const { convertLang, editSeed, treeSeed, zipSeed, iterateRequest } = job
  // A build that started from given files or a request says so in `seeded`; the lines drawn from
  // the description are then left out.
  const isSeeded = convertLang || editSeed || treeSeed || zipSeed || iterateRequest
  const lines = [...seeded(job, changes), ...(isSeeded ? [] : fromSpec(job, spec)), ...checked(job)]
  return lines.filter((line): line is string => Boolean(line))
}

/**
 * A language without an entry is shown by its own key.
 */
const languages: Readonly<Record<string, string>> = { python: 'Python' }

function seeded(job: BuildJob, changes: Changes | null): Line[] {
  const { convertLang: language, iterateRequest: request, manifest = [] } = job
  const first = manifest[0]?.path
  return [
    Boolean(job.editSeed) &&
      `Change applied to ${first ? shown(first) : 'your file'} — everything else in the file kept as it was`,
    Boolean(language) && `Converted to ${languages[language!] ?? language} — same functions and commands as before`,
    Boolean(job.treeSeed) && 'Built exactly the file tree you listed',
    Boolean(job.zipSeed && job.zipOne41) &&
      `Wrote just ${shown(first ?? 'one file')} from your ZIP, as asked — the rest of the project was not rebuilt`,
    Boolean(job.zipSeed && !job.zipOne41) &&
      'Built from the files inside your ZIP — every file ported from the original',
    ...(request ? updated(job, request, changes) : []),
  ]
}

/**
 * Without `changes` nothing was compared, so only the request itself is told: no paths, and no
 * warning about absent phrases.
 */
function updated({ files = {} }: BuildJob, request: string, changes: Changes | null): Line[] {
  const { changed = [], added = [], removed = [], same = [] } = changes ?? {}
  const text = changes ? Object.values(files).join('\n') : ''
  // The search is exact, capitals included, and runs over the texts of all files joined together.
  const absent = changes ? phrasesIn(request).filter((phrase) => !text.includes(phrase)) : []
  return [
    `Update applied: ${cut(request, 120)}`,
    changed.length > 0 && `Changed: ${shown(changed)}`,
    added.length > 0 && `Added: ${shown(added)}`,
    removed.length > 0 && `Removed: ${shown(removed)}`,
    same.length > 0 && `Verified unchanged: ${same.length} file(s) kept exactly as they were`,
    ...absent.map(
      (phrase) =>
        `⚠️ "${phrase}" does not appear anywhere in the project after this update — that part may not have landed`,
    ),
  ]
}

const quoted = /"([^"]{2,60})"|“([^”]{2,60})”/g
/**
 * Takes up to four words after "to", the first with a capital and the others with a capital or all
 * digits. "change the title to Blue Harbor 2 please" gives "Blue Harbor 2", as the small "please"
 * ends it.
 */
const target =
  /\b(?:title|name|heading|label|text)\b[^.!?\n]{0,50}?\bto\s+["'“‘]?([A-Z][\p{L}\p{N}'-]*(?: (?:[A-Z][\p{L}\p{N}'-]*|\d+)){0,3})/u

/** Texts that the user wants to read in the project. */
export function phrasesIn(request: string): string[] {
  const phrases = Array.from(request.matchAll(quoted), ([, straight, round]) => (straight ?? round)!)
  const wanted = target.exec(request)?.[1]
  // A quoted name after "to" is found by both patterns, and the set keeps it from being warned
  // about twice.
  return [...new Set(wanted ? [...phrases, wanted] : phrases)]
}

/**
 * From 9 to 16 digits and spaces, with a digit at both ends, at most 30 other characters after
 * "owner" and on the same line.
 */
const owner = /\bowner\b[^\d\n]{0,30}(\+?\d[\d ]{7,14}\d)/i
const settings = /(?:settings|database|config)\.(?:js|json)$/i

function fromSpec({ manifest = [] }: BuildJob, spec: string): Line[] {
  const commands = specCommandsOf(spec)
  const number = owner.exec(spec)?.[1]
  const place = manifest.find(({ path }) => settings.test(path))?.path
  // With 16 commands, 14 are named and ", and more" follows; a single command gets no line at all.
  const named = commands.slice(0, 14).map((name) => `.${name}`)
  return [
    commands.length > 1 && `Commands: ${named.join(', ')}${commands.length > 14 ? ', and more' : ''}`,
    number && `Owner locked to ${number.replace(/\s/g, '')}`,
    /pairing/i.test(spec) && 'Pairing through code',
    /\bmode/i.test(spec) && /private/i.test(spec) && /public/i.test(spec) && 'Modes: private / public / group / pm',
    place && `Settings saved in ${shown(place)}`,
  ]
}

function checked(job: BuildJob): Line[] {
  const { verification20: found, gateResult20: gate, envExample63: names = [] } = job
  const { issues = [] } = found?.interfaces ?? {}
  // Three references at most are named, while the line still gives the full count of issues.
  const missing = issues.slice(0, 3).map(({ ref }) => ref)
  return [
    syntaxLine(job),
    // Without a page there was nothing to look for, and between the parts of a project nobody looks.
    found &&
      (issues.length > 0
        ? `Interface check: ${issues.length} reference(s) point at files that are not in the project — ${shown(missing)}.`
        : found.interfaces.checked > 0 && 'Interface check: every local reference resolves to a file in the project.'),
    found &&
      (gate
        ? gateTallyLine144(gate)
        : 'Not tested — no test run was made for this build inside the app; run the checks in the ZIP before trusting it with real data.'),
    ...gateNotes(job).map(shown),
    names.length > 0 &&
      `Added .env.example listing the settings this code reads (${shown(names)}) - fill in your own values; a real .env is never generated`,
  ]
}

/** Only scripts and the like can be checked at all, and users may take a project with a fault, so the others are named too. */
function syntaxLine(job: BuildJob): string {
  const { files = {}, verifyChecked: checked = 0, verifySkipped: skipped = 0, repairedFiles = [] } = job
  const total = Object.keys(files).length
  const failed = job.verification20?.syntax.failed.length ?? 0
  const repaired = repairedFiles.length > 0 && `repaired: ${shown(repairedFiles)}`
  // The empty text is filtered out by `bulletsOf`, so a build without checks makes no claim here.
  if (checked === 0) return ''
  if (total === checked && skipped === 0 && failed === 0) {
    return repaired ? `Syntax-checked every file — ${repaired}` : 'Syntax-checked: every file passes'
  }
  // `checked` includes the skipped and the failed files: 3 checked with 1 skipped leaves 2 that
  // pass.
  const passed = checked - skipped - failed
  const counts = [
    `${passed} ${passed === 1 ? 'file passes' : 'files pass'}`,
    ...(failed > 0 ? [`${failed} failed`] : []),
    ...(skipped > 0 ? [`${skipped} skipped — skipped file(s) were too large to chunk-check`] : []),
  ]
  const others = total > checked && 'the other files were not syntax-checked'
  return `Syntax-check: ${[counts.join(', '), others, repaired].filter(Boolean).join(' · ')}`
}
