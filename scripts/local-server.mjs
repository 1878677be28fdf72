// Runs the relay and the rest of the local server inside Vite's development server.
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { getRequestListener } from '@hono/node-server'

/**
 * Sends each request one of three ways: the callback address gets a page made from index.html, the
 * server's own paths go to the app, and the rest goes on to Vite. The app is kept between requests
 * and made anew once its module has changed.
 */
const root = resolve(import.meta.dirname, '..')
/**
 * The end of the name must follow: `/relay/x` and `/relay?x` match, `/relayed` doesn't.
 */
const ownPaths = /^\/(relay|live-view|vexora-[\w-]+\.json)(?=[/?]|$)/
const callback = /^\/mobile-auth\/callback(?=\?|$)/

/** A change to the server's code counts from the next request on, as it does for the page. */
export function localServer() {
  let running = { module: null, app: null, listener: null }

  async function listenerOf(server) {
    const module = await server.ssrLoadModule(join(root, 'server/app.ts'))
    // Vite hands out the same module object until the code changes, so a different one means the
    // running app is outdated. That one is closed before its successor is created.
    if (module !== running.module) {
      const { readSettings } = await server.ssrLoadModule(join(root, 'server/settings.ts'))
      running.app?.close()
      const app = module.createApp(readSettings(process.env))
      running = { module, app, listener: getRequestListener(app.fetch, { overrideGlobalObjects: false }) }
    }
    return running.listener
  }

  async function pageOf(server, url) {
    const { callbackPage } = await server.ssrLoadModule(join(root, 'server/site/page.ts'))
    return callbackPage(await server.transformIndexHtml(url, readFileSync(join(root, 'web/index.html'), 'utf8')))
  }

  return {
    name: 'local-server',
    apply: 'serve',
    // `.env` is loaded before HOST and PORT are read, and doesn't replace variables that are
    // already set. What Vite was given itself goes first.
    config({ server }) {
      if (existsSync(join(root, '.env'))) process.loadEnvFile(join(root, '.env'))
      const { HOST = '127.0.0.1', PORT = '8080' } = process.env
      return { server: { host: server?.host ?? HOST, port: server?.port ?? Number(PORT) } }
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        if (callback.test(request.url)) {
          pageOf(server, request.url).then(
            (page) => response.setHeader('Content-Type', 'text/html; charset=utf-8').end(page),
            next,
          )
        } else if (ownPaths.test(request.url)) {
          // A failure to load goes to `next`, so Vite reports it.
          listenerOf(server).then((listener) => listener(request, response), next)
        } else {
          next()
        }
      })
    },
  }
}
