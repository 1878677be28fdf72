import { existsSync } from 'node:fs'

// On a fresh clone, SQLite is still being compiled while the first tests run (scripts/install.mjs).
const { SQLITE_COMES: comes } = process.env
while (comes && existsSync(comes)) await new Promise((goOn) => setTimeout(goOn, 100))
