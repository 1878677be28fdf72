/*
 * Starts the server: it reads the settings, builds the app with the present page and those of
 * former builds, and prints where it can be reached. Failures while starting and errors of the
 * server end in `end` with code 1; a signal closes the app first and exits with 0.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { serve } from '@hono/node-server'
import { createApp } from './app'
import { namesOf, readSettings } from './settings'

// This must come before `readSettings`. Variables that are already set win over the file.
if (existsSync('.env')) process.loadEnvFile('.env')

try {
  const settings = readSettings(process.env)
  const page = resolve(import.meta.dirname, '../page')
  const app = createApp(settings, page, formerPages(page))
  const server = serve({ fetch: app.fetch, hostname: settings.host, port: settings.port }, ({ port }) => {
    const [first, ...others] = namesOf(settings.host).map((name) => `http://${name}:${port}`)
    console.log(`Vexora is ready: ${first}`)
    if (others.length > 0) console.log(`From other devices on your network: ${others.join(' or ')}`)
  })
  // A taken port is reported by this event later, when the `catch` below can no longer see it.
  server.on('error', (error: NodeJS.ErrnoException) => {
    end(
      error.code === 'EADDRINUSE'
        ? `Port ${settings.port} is taken, perhaps by another Vexora. Choose one with PORT=8081 npm start`
        : error.message,
    )
  })
  const stop = () => void app.close().finally(() => process.exit(0))
  process.once('SIGINT', stop)
  process.once('SIGTERM', stop)
} catch (error) {
  end(error instanceof Error ? error.message : String(error))
}

/** Each build has a folder beside this one, and the latest few are kept. One that is being made has a dot in its name. */
function formerPages(page: string): string[] {
  // For `/srv/a/page` this is `/srv`.
  const builds = resolve(page, '../..')
  return readdirSync(builds)
    .filter((name) => !name.includes('.'))
    .map((name) => join(builds, name, 'page'))
    .filter((folder) => folder !== page && existsSync(join(folder, 'built')))
}

function end(reason: string): never {
  console.error(reason)
  process.exit(1)
}
