import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import { createApp } from './app'
import { readSettings } from './settings'

if (existsSync('.env')) process.loadEnvFile('.env')

try {
  const settings = readSettings(process.env)
  const app = createApp(settings, join(import.meta.dirname, '../page'))
  const server = serve({ fetch: app.fetch, hostname: settings.host, port: settings.port }, ({ port }) => {
    const everywhere = ['0.0.0.0', '::'].includes(settings.host)
    const name = everywhere ? 'localhost' : settings.host.includes(':') ? `[${settings.host}]` : settings.host
    console.log(`Vexora is ready: http://${name}:${port}`)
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
