import Check from 'lucide-react/icons/check'
import Download from 'lucide-react/icons/download'
import File from 'lucide-react/icons/file'
import FolderOpen from 'lucide-react/icons/folder-open'
import X from 'lucide-react/icons/x'
import {
  type DmFiles,
  desktopTransferDevice,
  formatBytes,
  holderStatusLabel,
  type TransferActions,
  type TransferView,
  transferActions,
  transferStatusLabel,
  transferTone,
} from '../../../../domains/media/index.ts'
import { Button, IconButton, styleVariables } from '../../../../ground/ui/controls/index.ts'
import { FileName } from '../../../../ground/ui/identity/index.ts'
import { RowTime } from '../../frame/EventLine.tsx'
import styles from './rows.module.css'

export function FileBubble({ transfer, files }: { transfer: TransferView; files: DmFiles }) {
  const { transferId, name, phase, direction, mode, error } = transfer
  const device = desktopTransferDevice(transferId, files.participants, files.held)
  const actions = transferActions(phase, direction, mode, device)
  const status = holderStatusLabel(phase, direction, device) ?? transferStatusLabel(phase, direction, mode)
  const tone = transferTone(phase)
  const Icon = tone === 'success' ? Check : File
  const facts = [formatBytes(transfer.size), status, phase === 'failed' && error].filter(Boolean)

  return (
    <div className={styles.file} data-tone={tone}>
      <Icon className="icon" aria-hidden />
      <div className={styles.about}>
        <FileName name={name} />
        <span>{facts.join(' · ')}</span>
        {actions.progress && <Progress name={name} share={transfer.progress} />}
      </div>
      <Buttons id={transferId} actions={actions} files={files} />
      <RowTime ts={transfer.ts} />
    </div>
  )
}

function Progress({ name, share }: { name: string; share: number }) {
  const percent = Math.round(Math.min(1, Math.max(0, share)) * 100)
  return (
    <div
      className="progress"
      role="progressbar"
      aria-label={name}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
    >
      <i style={styleVariables({ '--value': `${percent}%` })} />
    </div>
  )
}

const Buttons = ({ id, actions, files }: { id: string; actions: TransferActions; files: DmFiles }) => (
  <>
    {actions.accept && (
      <Button
        type="button"
        variant="primary"
        className="small"
        title="Accept and choose where to save"
        onClick={() => files.onAccept(id)}
      >
        Accept
      </Button>
    )}
    {actions.decline && (
      <Button type="button" variant="ghost" className="small" onClick={() => files.onDecline(id)}>
        Decline
      </Button>
    )}
    {actions.save && (
      <Button type="button" className="small" title="Save" onClick={() => files.onSave(id)}>
        <Download className="icon s" aria-hidden />
        Save
      </Button>
    )}
    {actions.reveal && <IconButton icon={FolderOpen} label="Show in folder" onClick={() => files.onReveal(id)} />}
    {actions.cancel && <IconButton icon={X} label="Cancel transfer" onClick={() => files.onCancel(id)} />}
  </>
)
