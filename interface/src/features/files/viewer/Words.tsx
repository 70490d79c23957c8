import { Fragment } from 'react'

/** Up to a blank where there is one. */
const PIECE = /.{1,1000}\s|.{1,1000}/gsu

/** A text that may break within endless words: a line of joined letters without a blank would freeze the page. */
export const Words = ({ text }: { text: string }) =>
  text.match(PIECE)?.map((piece, at) => (
    <Fragment key={at}>
      {at > 0 && <wbr />}
      {piece}
    </Fragment>
  ))
