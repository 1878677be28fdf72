// Imported before anything that an older Node.js can't run.
const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Vexora needs Node.js 20.19 or later. This is ${process.versions.node}.`)
  process.exit(1)
}
