import { createContext } from 'svelte';

const [getReturning, setReturning, stands] = createContext<() => boolean>();

/** A piece of text tells what it holds whether it comes back onto the page. */
export { setReturning };

/** Text that stands alone never leaves. */
export const isReturning = () => stands() && getReturning()();
