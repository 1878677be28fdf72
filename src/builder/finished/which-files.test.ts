/*
 * Pins down how the wording of a request narrows the files that a build may touch, from reading
 * the names to cutting a plan and dropping surplus files. Several of the functions write to the
 * job or plan they are given, so the tests look at what is left on these as well as at what is
 * returned.
 */
import { expect, test } from 'vitest'
import {
  clampManifest23,
  isFullScope96,
  namesAllFiles,
  scopeAllows20,
  scopeGate98,
  scopeRule54,
} from '#builder/finished/which-files'
import type { BuildJob } from '#builder/job/job-record'

test.each([
  ['change the button colour in style.css', ['style.css']],
  ['build the complete app: index.html, style.css, app.py', undefined],
  ['make it blue', undefined],
])('"%s" is about %j', (instruction, paths) => {
  // Undefined covers both ways to get no scope: a wish for the complete app, and no file named.
  expect(scopeRule54(instruction)?.paths).toEqual(paths)
})

// Neither help.js nor prices.json is there. The first is to be made, while "from" right before the
// second marks it as something to read.
test.each([
  ['make the title in app.js blue', ['app.js'], true],
  ['Take the list from items.json and show it on the page', ['items.json'], false],
  ['Put the colours of style.css into the page', ['style.css'], false],
  ['Setz die Farben aus style.css auf die Seite', ['style.css'], false],
  ['change the title in page.html', ['page.html'], true],
  ['fix the port in server.js', ['server.js'], false],
  ['add a new file help.js with the commands', ['help.js'], true],
  ['add the prices from prices.json', ['prices.json'], false],
])('“%s” is about nothing but %j: %s', (request, paths, isAll) => {
  expect(namesAllFiles(request, paths, ['app.js', 'page.html', 'style.css'])).toBe(isAll)
})

test('only named files are written, and the package file of the plan', () => {
  const job: BuildJob = { specText20: 'fix the port in server.js', manifest: [{ path: 'server.js' }] }
  // The first call derives the scope from specText20 and keeps it on the job for the calls after
  // it.
  expect(['./SERVER.js', 'app.js', 'package.json'].map((path) => scopeAllows20(job, path))).toEqual([
    true,
    false,
    false,
  ])
  job.manifest!.push({ path: 'package.json' })
  expect(scopeAllows20(job, 'package.json')).toBe(true)
  // Without convertLang the null scope would be derived again from the text, and app.js refused.
  expect(scopeAllows20({ ...job, scope20: null, convertLang: 'python' }, 'app.js')).toBe(true)
})

const plan = (...paths: string[]) => ({ project: 'X', files: paths.map((path) => ({ path, desc: `about ${path}` })) })

test('a plan is cut to the files that were named, unless one of them leads outside', () => {
  const job: BuildJob = { specText20: 'write a.py and b.py' }
  // Whole paths are compared, so src/a.py doesn't lend its description to a.py. B.py does match,
  // but the user's spelling is kept.
  expect(clampManifest23(job, plan('src/a.py', 'B.py', 'c.py')).files).toEqual([
    { path: 'a.py', desc: 'The file the user asked for' },
    { path: 'b.py', desc: 'about B.py' },
  ])
  job.specText20 = 'change ../config.py'
  // One unsafe name lifts the whole restriction, which is why c.py stays although nobody named it.
  expect(clampManifest23(job, plan('../config.py', 'c.py')).files.map(({ path }) => path)).toEqual(['c.py'])
  expect(job.activity?.at(-1)?.text).toBe('Scope clamp disengaged: unsafe path — files outside the locked set were')
  job.specText20 = 'change c.py'
  clampManifest23(job, plan('c.py'))
  // The same job still carries the reason from the run before, so this shows that it is reset.
  expect(job.clampSkip24).toBeNull()
})

test('a new project does not carry on with the name of the one before', () => {
  const job: BuildJob = { specText20: 'bot.py for a weather bot', previousProject21: { projectName: 'Recipe Shelf' } }
  expect(clampManifest23(job, { ...plan('bot.py'), project: 'RecipeBot' }).project).toBe('RecipeBot')
  // "Recipe" stands alone here and comes from the earlier project, whereas "RecipeBot" is one word
  // that isn't in that name.
  expect(clampManifest23(job, { ...plan('bot.py'), project: 'Recipe-Bot' }).project).toBe('WeatherBot')
})

test('nothing but the named file is handed over', () => {
  const job: BuildJob = { fileScope98: { mode: 'exact', paths: ['a.py'] }, files: { './A.py': '1', 'b.py': '2' } }
  scopeGate98(job)
  expect(job).toMatchObject({ files: { './A.py': '1' }, scopeKept98: ['b.py'] })
})

test.each([
  ['Build the whole web app', true],
  ['make the COMPLETE project', true],
  ['fix the whole-number error in the app', false],
])('"%s" asks for everything: %s', (text, isAll) => {
  expect(isFullScope96(text)).toBe(isAll)
})
