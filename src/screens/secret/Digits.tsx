import styles from './secret.module.css'

/** Numbers that two people or two devices compare. */
export const Digits = ({ groups, label }: { groups: readonly string[]; label: string }) => (
  <span className={styles.digits} title={label} dir="ltr">
    {groups.join('  ')}
  </span>
)
