// The one command for users: installs and builds what is missing, then runs everything in this process.
import './node-version.mjs'
import { spawnSync } from 'node:child_process'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { installMissing } from './install.mjs'

process.chdir(resolve(import.meta.dirname, '..'))
installMissing()
const { currentBuild } = await import('./build.mjs')
if (!currentBuild()) {
  console.log('Building Vexora. This takes about a minute…')
  // Apart, since the tools of the build would stay in memory for as long as the server runs.
  const { status } = spawnSync(process.execPath, ['scripts/build.mjs'], { stdio: ['ignore', 'ignore', 'inherit'] })
  if (status !== 0) process.exit(1)
}
await import(pathToFileURL(`${currentBuild()}/server/main.js`))
