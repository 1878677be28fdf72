/*
 * Pins down when a plan gains a package file and what is written into it. Plans are built from
 * bare paths without any file contents, so the results rest on file names and the description
 * alone. The last test adds a chat, to show whose words may name a package.
 */
import { expect, test } from 'vitest'
import type { BuildJob } from '#builder/job/job-record'
import { ensurePackageJson, namesPackages, packageJsonContent } from '#builder/write/package-manifest'
import { newChat } from '#chats/new-chat'

const jobOf = (...paths: string[]): BuildJob => ({ manifest: paths.map((path) => ({ path })) })

// A page beside app.js stays a browser project, while server.js or a word such as Express makes it
// a Node one. The last row shows that "npm" counts for nothing where there is no script.
test.each([
  [['index.html', 'app.js'], '', false],
  [['index.html', 'app.js', 'store.js'], '', false],
  [['index.html', 'server.js'], '', true],
  [['index.html', 'app.js'], 'served with Express', true],
  [['bot.js'], '', true],
  [['tool.js'], '', false],
  [['tool.js', 'lib/read.mjs'], '', true],
  [['main.py'], 'no npm here', false],
])('of %j with “%s”, a package file is planned: %s', (paths, spec, isPlanned) => {
  const job = jobOf(...paths)
  ensurePackageJson(job, spec)
  const last = expect.objectContaining({ path: 'package.json', generated: 'package' })
  expect(job.manifest).toEqual([...paths.map((path) => ({ path })), ...(isPlanned ? [last] : [])])
})

test('a planned package file is written by code, and a plan of exactly named files gets none', () => {
  // The name is matched in any case and keeps its spelling; the entry is only marked as generated.
  const planned = jobOf('src/index.js', 'Package.json')
  ensurePackageJson(planned)
  expect(planned.manifest).toEqual([{ path: 'src/index.js' }, { path: 'Package.json', generated: 'package' }])
  // By its name bot.js would bring a package file along, so only the exact scope keeps it out
  // here.
  const exact: BuildJob = { ...jobOf('bot.js'), fileScope98: { mode: 'exact', paths: ['bot.js'] } }
  ensurePackageJson(exact)
  expect(exact.manifest).toEqual([{ path: 'bot.js' }])
})

test('it starts the program and asks for the packages that the description names', () => {
  const job = { ...jobOf('lib/a.js', 'src/main.js'), projectName: 'Grün & Blue Bot' }
  const spec = 'Use "@acme/mail" 1.2.3 and \'@acme/log\'. Run npm install express@5, then npm i @acme/mail@9.9.9.'
  expect(JSON.parse(packageJsonContent(job, spec))).toEqual({
    name: 'grn-blue-bot',
    version: '1.0.0',
    description: 'Grün & Blue Bot — built with Vexora',
    main: 'src/main.js',
    scripts: { start: 'node src/main.js' },
    dependencies: { '@acme/mail': '^1.2.3', '@acme/log': 'latest', express: 'latest' },
  })
  // No character of this name is allowed in a package name, so the fallback "project" is used.
  expect(JSON.parse(packageJsonContent({ ...jobOf(), projectName: '待办' }, ''))).toMatchObject({
    name: 'project',
    main: 'index.js',
  })
})

test('a text that came with the order has nothing installed that no code takes in', () => {
  const [pasted, own] = ['Setup: npm install wa-helper-x', 'Build a bot with these notes. npm install express']
  const chat = newChat('c', { messages: [{ role: 'user', content: `${own}\n${pasted}`, pasted: [pasted], ts: 1 }] })
  const installed = () => {
    // The planned bot.js has no text, so no import can bring in either package.
    const about = packageJsonContent(jobOf('bot.js'), namesPackages(chat, chat.messages[0]!.content))
    return Object.keys(JSON.parse(about).dependencies)
  }
  expect(installed()).toEqual(['express', 'wa-helper-x'])
  // From here on only the user's own words count, and the pasted line drops out.
  chat.othersRead = true
  expect(installed()).toEqual(['express'])
})
