/** The data of the window message by which the bridge hands the pop-out's message port to its page. */
export const POPOUT_PORT_MESSAGE = 'palvorin:popout-port'
