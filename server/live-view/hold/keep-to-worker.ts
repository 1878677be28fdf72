interface Ahead {
  NavigationPreloadManager?: { prototype: NavigationPreloadManager }
}

/**
 * While its service worker begins, a site may have the browser ask for a page by itself, and that goes past whoever holds what leaves. Without it the worker
 * asks for it, a moment later. Runs in each page and worker before its own scripts.
 */
export function keepToWorker(): void {
  const scope = globalThis as unknown as Ahead & { InstallEvent?: { prototype: object } }
  const { getOwnPropertyDescriptor, defineProperty, getPrototypeOf, assign } = Object
  const without = async () => undefined
  const shut = () => {
    const own = scope.NavigationPreloadManager?.prototype
    if (own && own.enable !== without) assign(own, { enable: without, setHeaderValue: without })
  }
  if (scope.InstallEvent) {
    assign(scope.InstallEvent.prototype, { addRoutes: without })
    // There is no such thing in a worker yet, and only by this will it ever get there.
    for (let at: object = globalThis; at; at = getPrototypeOf(at)) {
      const own = getOwnPropertyDescriptor(at, 'registration')
      if (!own?.get) continue
      const get = own.get
      defineProperty(at, 'registration', {
        ...own,
        get() {
          shut()
          return Reflect.apply(get, this, [])
        },
      })
    }
    return
  }
  const disable = scope.NavigationPreloadManager?.prototype.disable
  shut()
  // It may have been asked for long ago.
  const stop = async () => {
    const all = await navigator.serviceWorker.getRegistrations()
    await Promise.all(all.map(({ navigationPreload }) => disable?.call(navigationPreload)))
  }
  if (disable && 'document' in globalThis) void stop().catch(() => undefined)
}
