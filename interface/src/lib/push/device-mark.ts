let mark = ''

/** Names this device to the server; empty while nothing is pushed to it. */
export const deviceMark = () => mark

export function setDeviceMark(token: string) {
  mark = token
}
