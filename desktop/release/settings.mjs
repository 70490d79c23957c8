// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the packer fills them in
// What the packer makes of the built app: an installer and an archive for Windows, an image and an archive for macOS.
const { VELMO_WEB_HOST, VELMO_APP_SCHEME = 'example.velmo', VELMO_RIGHTS_HOLDER = 'Velmo' } = process.env

const here = name => `desktop/release/${name}`

export default {
  // Windows tells an update from a second app by it.
  appId: VELMO_APP_SCHEME,
  productName: 'Velmo',
  extraMetadata: { author: VELMO_RIGHTS_HOLDER, description: 'Velmo' },
  directories: { app: 'build/release/app', output: 'build/release/desktop', buildResources: here('') },
  // The shell's scripts hold their packages. Without this answer those of the interface are packed a second time.
  beforeBuild: () => false,
  publish: { provider: 'generic', url: `https://${VELMO_WEB_HOST}/desktop/` },
  // For macOS; on Windows `installer.nsh` declares it.
  protocols: { name: 'Velmo', schemes: ['velmo'] },
  artifactName: 'Velmo-${version}-${os}-${arch}.${ext}',
  win: {
    // Otherwise it is packed for the processor of whoever packs.
    target: ['nsis', 'zip'].map(target => ({ target, arch: 'x64' })),
    icon: 'desktop/icons/icon.ico',
    // The update client checks signatures only where a publisher is named.
    signtoolOptions: { publisherName: 'Velmo' },
  },
  nsis: { artifactName: 'Velmo-Setup-${version}.${ext}', include: here('installer.nsh') },
  mac: {
    // Updates come from the archive. The feed names what one run has packed, so both processors are packed in one.
    target: ['dmg', 'zip'].map(target => ({ target, arch: ['x64', 'arm64'] })),
    icon: here('icon.icns'),
    // macOS starts no update of an app that nobody has signed.
    forceCodeSigning: true,
    category: 'public.app-category.social-networking',
    entitlements: here('entitlements.plist'),
    entitlementsInherit: here('entitlements.plist'),
    extendInfo: {
      NSMicrophoneUsageDescription: 'Calls and voice messages use the microphone.',
      NSCameraUsageDescription: 'Calls, photos and films use the camera.',
    },
  },
}
