import { spawnSync } from 'node:child_process'
import { patience, root, stop } from '../../scripts/ensure.mjs'

const PACKER = 'electron-builder@26.18.1'

/**
 * Runs a command that finds the packer's program. npm fetches it the first time: as a package of the project it would
 * be half of all that is installed.
 * @param {string} command
 * @param {import('node:child_process').SpawnSyncOptions} options
 */
export const withPacker = (command, options = {}) =>
  spawnSync(`npm exec --yes --loglevel=error ${patience} --package=${PACKER} -- ${command}`, {
    cwd: root,
    stdio: 'inherit',
    shell: true,
    ...options,
  })

export function ensurePacker() {
  console.log('Getting the packer …')
  const { status } = withPacker('electron-builder --version', { stdio: ['ignore', 'ignore', 'inherit'] })
  if (status !== 0)
    stop('The packer could not be fetched. Check the connection to the npm registry and try again.')
}
