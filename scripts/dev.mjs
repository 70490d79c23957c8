/*
 * Makes sure of the packages, then runs Vite with the arguments given.
 */
import { ensurePackages, run } from './ensure.mjs'

ensurePackages()
run('vite', process.argv.slice(2))
