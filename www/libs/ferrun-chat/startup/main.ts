import { insertStyles } from './styles.ts';

insertStyles();
