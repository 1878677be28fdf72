import type { Service } from '../service'

const files = import.meta.glob<Record<string, Partial<Service>>>(['./*.ts', '!./*.test.ts', '!./index.ts'], {
  eager: true,
})
const isService = (made: Partial<Service>): made is Service => made.headers !== undefined && made.ops !== undefined

/**
 * Every service that this server can ask, by its id. Each has a file beside this one, which is found by itself. What it exports is called like
 * the service: `outlookMail` is "outlook-mail".
 */
export const services: Readonly<Record<string, Service>> = Object.fromEntries(
  Object.values(files).flatMap((file) =>
    Object.entries(file).flatMap(([name, made]) =>
      isService(made) ? [[name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`), made]] : [],
    ),
  ),
)
