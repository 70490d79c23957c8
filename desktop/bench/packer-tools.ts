// Stands in for what the packer would download: the desktop host, and the tools that write installers for Windows. Their
// scripts are compiled for real, but what comes out installs nothing.
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { installDebian, onPath } from '../../scripts/ensure.mjs'
import { withPacker } from '../release/packer.mjs'

/** Loads a package that the packer brings along. */
export function packersOwn() {
  const { stdout } = withPacker('which electron-builder', { stdio: ['ignore', 'pipe', 'inherit'] })
  return createRequire(realpathSync(String(stdout).trim()))
}

function save(file: string, content: string | Buffer, mode = 0o644) {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  chmodSync(file, mode)
}

const EXPORTS = 0
/** Where the first section of a program lies in memory. */
const START = 0x1000
const READABLE = 0x40000040

/** The table in which a library for Windows lists its functions; all of them are empty here. */
function exportsOf(functions: string[]) {
  const names = functions.toSorted()
  const places = 40
  const [pointers, numbers] = [places + 4 * names.length, places + 8 * names.length]
  let end = numbers + 2 * names.length
  const table = Buffer.alloc(end + Buffer.byteLength(`${names.join(' ')} `))
  const head = [0, 0, 0, 0, 1, names.length, names.length, START + places, START + pointers, START + numbers]
  head.forEach((value, at) => void table.writeUInt32LE(value, 4 * at))
  names.forEach((name, at) => {
    table.writeUInt32LE(START, places + 4 * at)
    table.writeUInt32LE(START + end, pointers + 4 * at)
    table.writeUInt16LE(at, numbers + 2 * at)
    end += table.write(`${name}\0`, end)
  })
  return table
}

const LANGUAGE = { lang: 1033, codepage: 1200 }

/** A program for Windows that does nothing; with functions it is a library. */
function emptyProgram(load: NodeJS.Require, functions: string[] = []) {
  const { NtExecutable, NtExecutableResource, Resource } = load('resedit')
  const program = NtExecutable.createEmpty(functions.length > 0, functions.length > 0)
  if (functions.length) {
    const data = exportsOf(functions)
    const info = { name: '.edata', virtualSize: data.length, sizeOfRawData: 0, characteristics: READABLE }
    program.setSectionByEntry(EXPORTS, { data, info })
  } else {
    // The packer puts its own in the place of the host's.
    const resources = NtExecutableResource.from(program)
    const version = Resource.VersionInfo.createEmpty()
    version.setStringValues(LANGUAGE, { ProductName: 'Host' })
    version.outputToResourceEntries(resources.entries)
    resources.outputResource(program)
  }
  return Buffer.from(program.generate())
}

/** The settings that have the packer use what is put into this folder. */
export function standInTools(folder: string, load: NodeJS.Require) {
  const zip = () => onPath('7zz') || onPath('7za')
  if (!(onPath('makensis') && zip()) && !installDebian('nsis', '7zip'))
    throw new Error('Install NSIS and 7-Zip: `makensis` or `7zz` is missing.')
  const nsis = join(folder, 'nsis')
  save(join(nsis, 'elevate.exe'), emptyProgram(load))
  symlinkSync(onPath('makensis'), join(nsis, 'makensis'))

  // The libraries that the packer's scripts call, which Debian hasn't got.
  const scripts = join(dirname(load.resolve('app-builder-lib/package.json')), 'templates/nsis')
  const text = readdirSync(scripts, { recursive: true, encoding: 'utf8' })
    .filter(name => /\.nsh?i?$/.test(name))
    .map(name => readFileSync(join(scripts, name), 'utf8'))
    .join('\n')
  const functions = new Set([...text.matchAll(/\b\w+::(\w+)/g)].map(([, name]) => name!))
  const library = emptyProgram(load, [...functions])
  for (const name of [
    'nsProcess',
    'StdUtils',
    'UAC',
    'nsis7z',
    'SpiderBanner',
    'WinShell',
    'inetc',
    'nsisunz',
  ])
    save(join(nsis, `plugins/x86-unicode/${name}.dll`), library)

  // The packer starts the half-made installer once, which then writes the uninstaller.
  const wine = join(folder, 'wine')
  for (const name of ['lib', 'wine-home']) mkdirSync(join(wine, name), { recursive: true })
  save(join(wine, 'bin/wine'), `#!/bin/sh\ncp "${nsis}/elevate.exe" "\${1%exe}__uninstaller.exe"\n`, 0o755)
  return {
    CSC_IDENTITY_AUTO_DISCOVERY: 'false',
    ELECTRON_BUILDER_7ZIP_PATH: zip(),
    ELECTRON_BUILDER_NSIS_DIR: nsis,
    ELECTRON_BUILDER_NSIS_RESOURCES_DIR: nsis,
    ELECTRON_BUILDER_WINE_TOOLSET_DIR: wine,
  }
}

const plist = (name: string) => `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict><key>CFBundleExecutable</key><string>${name}</string></dict></plist>`

/** Folders with the shape of the host's program for each system. */
export function standInHosts(folder: string, load: NodeJS.Require) {
  const [windows, mac] = [join(folder, 'windows'), join(folder, 'mac')]
  save(join(windows, 'electron.exe'), emptyProgram(load))
  save(join(windows, 'locales/en-US.pak'), '')
  save(join(windows, 'resources/none'), '')
  const bundle = (place: string, name: string) => {
    save(join(place, `${name}.app/Contents/Info.plist`), plist(name))
    save(join(place, `${name}.app/Contents/MacOS`, name), '#!/bin/sh\n', 0o755)
  }
  bundle(mac, 'Electron')
  const contents = join(mac, 'Electron.app/Contents')
  save(join(contents, 'Resources/en.lproj/none'), '')
  for (const kind of ['', ' (Renderer)', ' (GPU)', ' (Plugin)'])
    bundle(join(contents, 'Frameworks'), `Electron Helper${kind}`)
  return { windows, mac }
}
