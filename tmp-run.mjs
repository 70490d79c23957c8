// Loads one benchmark through Vite's server-side module loader, so its TypeScript runs without a
// build, then prints the results.
process.chdir('/work/trees/many')
const { createServer } = await import('/work/trees/many/node_modules/vite/dist/node/index.js')
const vite = await createServer({ configFile: '/work/trees/many/vite.config.ts', server: { middlewareMode: true }, appType: 'custom', logLevel: 'error' })
// Rounds to two decimals: 3.14159 prints as 3.14.
try { const { default: m } = await vite.ssrLoadModule('/work/trees/many/server/bench/long-chats-crowds.bench.ts'); for (const { name, value, unit } of await m()) console.log('  ' + name.padEnd(62), Math.round(value*100)/100, unit) } catch (e) { console.error(e) }
// Exiting explicitly ends the process even if the benchmark left timers or sockets open.
await vite.close(); process.exit(0)
