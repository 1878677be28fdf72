import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import { createApp } from './app'
import { namesOf, readSettings } from './settings'

if (existsSync('.env')) process.loadEnvFile('.env')

try {
  const settings = readSettings(process.env)
  const app = createApp(settings, join(import.meta.dirname, '../page'))
  const server = serve({ fetch: app.fetch, hostname: settings.host, port: settings.port }, ({ port }) => {
    const [first, ...others] = namesOf(settings.host).map((name) => `http://${name}:${port}`)
    console.log(`Vexora is ready: ${first}`)
    if (others.length > 0) console.log(`From other devices on your network: ${others.join(' or ')}`)
  })
  server.on('error', (error: NodeJS.ErrnoException) => {
    end(
      error.code === 'EADDRINUSE'
        ? `Port ${settings.port} is taken, perhaps by another Vexora. Choose one with PORT=8081 npm start`
        : error.message,
    )
  })
  const stop = () => {
    app.close()
    process.exit(0)
  }
  process.on('SIGINT', stop)
  process.on('SIGTERM', stop)
} catch (error) {
  end(error instanceof Error ? error.message : String(error))
}

function end(reason: string): never {
  console.error(reason)
  process.exit(1)
}
