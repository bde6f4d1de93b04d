import { createContext } from 'svelte';

type Parts = (typeof import('bits-ui'))['DropdownMenu'];

/**
 * An open menu hands its entries the library that they are made of. Nobody else imports that: it is
 * half as large as the whole frame, and comes with the first menu.
 */
export const [menuParts, setMenuParts] = createContext<Parts>();
