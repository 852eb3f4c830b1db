import { SeparatedText } from '../../ground/ui/identity/index.ts'
import { QrCode } from '../../ground/ui/panes/index.ts'
import styles from './FriendQr.module.css'

const FRIEND_LINK_PREFIX = 'palvorin://friend/'
const QR_SIZE_PX = 148
const SCAN_HINT = "With a phone's camera, or in the Palvorin app under Friends › Add a friend › Scan."

const friendLinkOf = (handle: string): string => FRIEND_LINK_PREFIX + encodeURIComponent(handle.trim().toWellFormed())

/** `who` is "you", or the person's name. */
export const FriendQr = ({ handle, who }: { handle: string; who: string }) => (
  <figure className={styles.code}>
    <QrCode value={friendLinkOf(handle)} size={QR_SIZE_PX} ariaLabel={`QR code to add ${handle}`} />
    <figcaption>
      <b>
        Scan to add <bdi>{who}</bdi> as a friend
      </b>
      <p className="plain-note">
        <SeparatedText>{SCAN_HINT}</SeparatedText>
      </p>
    </figcaption>
  </figure>
)
