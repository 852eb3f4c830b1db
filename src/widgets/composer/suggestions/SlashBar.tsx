import SquareSlash from 'lucide-react/icons/square-slash'
import X from 'lucide-react/icons/x'
import { choiceNames, hasChoices, optionTypeLabel } from '../../../../shared/commands/arguments.ts'
import type { CommandOption } from '../../../../shared/frames/index.ts'
import type { ArgSlot, ArgsView, CommandStatus } from '../../../domains/commands/index.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { BotChip } from '../../people/index.ts'
import { BotAvatar } from './BotAvatar.tsx'
import styles from './SlashBar.module.css'

/** A fault in the option that is still being typed isn't shown before a submit. */
const errorOf = ({ parse }: ArgsView, tried: boolean) =>
  tried ? parse.error : parse.slots.find(({ option, error }) => error && option.name !== parse.active)?.error

function optionHelp(option: CommandOption): string {
  const choices = hasChoices(option) ? `: ${choiceNames(option)}` : ''
  const optional = option.required ? '' : ', optional'
  return `${option.name}: ${option.description} (${optionTypeLabel(option)}${choices}${optional})`
}

function helpOf({ entry: { command }, parse }: ArgsView): string {
  const active = command.options?.find(({ name }) => name === parse.active)
  if (active) return optionHelp(active)
  return parse.args ? `Press Enter to run /${command.name}` : command.description
}

const OptionChip = ({ slot: { option, value, error }, active }: { slot: ArgSlot; active: boolean }) => (
  <span className={classNames('chip', value !== undefined && 'ok', error && 'danger', active && styles.active)}>
    {option.required ? option.name : `${option.name}?`}
  </span>
)

export function SlashCommandBar({ view, tried }: { view: ArgsView; tried: boolean }) {
  const { entry, parse } = view
  const error = errorOf(view, tried)
  return (
    <div className={styles.bar}>
      <div className={styles.head}>
        <BotAvatar entry={entry} size={16} />
        <span className={classNames('cut', styles.bot)}>{entry.botName}</span>
        <BotChip small />
        <b>/{entry.command.name}</b>
        {parse.slots.map((slot) => (
          <OptionChip key={slot.option.name} slot={slot} active={slot.option.name === parse.active} />
        ))}
      </div>
      <p className={classNames(styles.words, error && styles.error)} aria-live="polite">
        {error ?? helpOf(view)}
      </p>
    </div>
  )
}

/** What became of the last command. The live region stands also while it is empty. */
export const SlashStatus = ({ status, onDismiss }: { status?: CommandStatus; onDismiss(): void }) => (
  <div aria-live="polite">
    {status && (
      <div className={classNames(styles.bar, styles.status, status.tone === 'error' && styles.error)}>
        <SquareSlash className="icon s" aria-hidden />
        <p className={styles.words}>{status.text}</p>
        <IconButton small icon={X} label="Dismiss" onClick={onDismiss} />
      </div>
    )}
  </div>
)
