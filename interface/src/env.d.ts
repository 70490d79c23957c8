interface ImportMetaEnv {
  readonly [name: `VELMO_${string}`]: string | undefined
}
